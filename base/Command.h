#pragma once
#include <string>
#include <vector>

// Runs a program, without a shell between, and answers what it printed; nothing when it failed or took too long.
std::string RunCommand(std::vector<std::string> words, int seconds);
