// Small files that stand beside a test.
//
//     const auto picture = readPng(fixture("red.png")); // of tests/<room>/
#pragma once

#include <string>

std::string fixture(const std::string& path);
