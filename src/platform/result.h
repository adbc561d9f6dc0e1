// What a function that can fail returns: the value, or the reason for the user.
#pragma once

#include <optional>
#include <string>
#include <utility>

namespace korvane {

struct Refusal {
    std::string reason;
};

// return refused("not a PNG picture");
inline Refusal refused(std::string reason) { return {std::move(reason)}; }

template <class T>
class [[nodiscard]] Result {
public:
    Result(T value) : value_(std::move(value)) {}
    Result(Refusal refusal) : reason_(std::move(refusal.reason)) {}

    bool ok() const { return value_.has_value(); }
    explicit operator bool() const { return ok(); }

    T& operator*() & { return *value_; }
    const T& operator*() const& { return *value_; }
    T&& operator*() && { return std::move(*value_); }
    T* operator->() { return &*value_; }
    const T* operator->() const { return &*value_; }

    const std::string& reason() const { return reason_; }
    Refusal refusal() const { return {reason_}; }

private:
    std::optional<T> value_;
    std::string reason_;
};

// Result<void> carries only whether it worked and, if not, why.
template <>
class [[nodiscard]] Result<void> {
public:
    Result() = default;
    Result(Refusal refusal) : ok_(false), reason_(std::move(refusal.reason)) {}

    bool ok() const { return ok_; }
    explicit operator bool() const { return ok_; }
    const std::string& reason() const { return reason_; }
    Refusal refusal() const { return {reason_}; }

private:
    bool ok_ = true;
    std::string reason_;
};

} // namespace korvane
