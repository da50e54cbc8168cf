#pragma once
#include <cstdint>
#include <string>
#include <vector>

// Runs a program, without a shell between, and answers what it printed; nothing when it failed or took too long. After
// so many bytes it is cut off, and what it has printed counts.
std::string RunCommand(std::vector<std::string> words, int seconds, size_t most = SIZE_MAX);
