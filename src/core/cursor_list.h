// A list whose elements stay where they are: others may keep pointers to them while the list
// grows and shrinks. Reading by index changes nothing, so several threads may do it.
#pragma once

#include <memory>
#include <utility>
#include <vector>

namespace korvane {

template <class T>
class CursorList {
public:
    int count() const { return static_cast<int>(nodes_.size()); }

    T& push(T value = {}) {
        nodes_.push_back(std::make_unique<T>(std::move(value)));
        return *nodes_.back();
    }

    // Null outside the list.
    T* at(int index) { return contains(index) ? nodes_[index].get() : nullptr; }
    const T* at(int index) const { return contains(index) ? nodes_[index].get() : nullptr; }

    // Returns the element that followed. An element of another list is left alone.
    T* remove(const T* element) {
        for (int i = 0; i < count(); ++i) {
            if (nodes_[i].get() != element) continue;
            if (lastFound_ == element) lastFound_ = nullptr;
            nodes_.erase(nodes_.begin() + i);
            return at(i);
        }
        return nullptr;
    }

    void clear() {
        nodes_.clear();
        lastFound_ = nullptr;
    }

    // The element with this key. A new one goes to the front when its key is smaller than the
    // one found last, else to the back: the order in which blended parts are drawn.
    template <class Key>
    T& findOrInsertKeyedNode(const Key& key) {
        if (lastFound_ && lastFound_->key == key) return *lastFound_; // equal keys come in runs
        for (const auto& node : nodes_)
            if (node->key == key) return *(lastFound_ = node.get());
        const bool toFront = lastFound_ && lastFound_->key > key && count() > 1;
        if (!nodes_.empty()) lastFound_ = (toFront ? nodes_.front() : nodes_.back()).get();
        auto node = std::make_unique<T>();
        node->key = key;
        return **nodes_.insert(toFront ? nodes_.begin() : nodes_.end(), std::move(node));
    }

private:
    bool contains(int index) const { return index >= 0 && index < count(); }

    std::vector<std::unique_ptr<T>> nodes_;
    T* lastFound_ = nullptr;
};

} // namespace korvane
