// What a random user has done. It is printed when the test fails, crashes or hangs.
#pragma once

#include <csignal>
#include <cstdio>
#include <cstdlib>
#include <map>
#include <string>

#include <unistd.h>

#include <gtest/gtest.h>

// The sanitizers end a program without a signal. Null in builds without them.
extern "C" [[gnu::weak]] void __sanitizer_set_death_callback(void (*callback)());

namespace korvane {

class Diary {
public:
    Diary() {
        if (__sanitizer_set_death_callback) __sanitizer_set_death_callback(print);
        struct sigaction printing {};
        printing.sa_handler = printAndEnd;
        printing.sa_flags = SA_ONSTACK;
        for (const int signal : {SIGABRT, SIGALRM, SIGFPE, SIGSEGV})
            sigaction(signal, &printing, &usualActions_[signal]);
    }

    Diary(const Diary&) = delete;

    ~Diary() {
        alarm(0);
        restoreSignals();
        if (testing::Test::HasFailure()) print();
        text_.clear();
    }

    // Who writes nothing more for minutes has hung.
    void note(const std::string& line) {
        constexpr unsigned patience = 150; // seconds
        alarm(patience);
        text_ += line + '\n';
    }

    // What was reached, and how often.
    void count(const std::string& kind, const std::string& what) { ++counts_[kind][what]; }

    void printCounts() const {
        for (const auto& [kind, counts] : counts_)
            for (const auto& [what, times] : counts)
                std::printf("reached\t%s\t%s\t%d\n", kind.c_str(), what.c_str(), times);
        std::fflush(stdout);
    }

private:
    static void print() {
        [[maybe_unused]] const auto written = write(STDERR_FILENO, text_.data(), text_.size());
        text_.clear();
    }

    static void restoreSignals() {
        for (const auto& [signal, usual] : usualActions_) sigaction(signal, &usual, nullptr);
    }

    // A fault comes again when this returns, and then finds the handler that was there before.
    static void printAndEnd(int signal) {
        if (signal == SIGALRM) text_ += "The program hangs.\n";
        print();
        restoreSignals();
        if (signal == SIGALRM) std::abort();
    }

    static inline std::string text_;
    static inline std::map<int, struct sigaction> usualActions_;
    std::map<std::string, std::map<std::string, int>> counts_;
};

} // namespace korvane
