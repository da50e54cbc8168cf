#pragma once
#include <string>

class Node;

// What one reads on a node, for those who must tell things apart that look alike. Said by whoever draws texts.
inline std::string (*wordsOf)(const Node& node) = nullptr;
