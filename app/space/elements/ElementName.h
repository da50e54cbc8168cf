#pragma once
#include <string>

class RuntimeMadeObject;

// The name of a thing: the one that its makers gave it, else that of its node.
class ElementName {
 public:
  static const std::string& Of(const RuntimeMadeObject& element);
  static std::string Shown(const RuntimeMadeObject& element);  // a name that it got by itself: in the reader's language
};
