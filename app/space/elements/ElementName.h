#pragma once
#include <string>

class RuntimeMadeObject;

// What a thing is called: by the name that its makers gave it, else by that of its node.
class ElementName {
 public:
  static const std::string& Of(const RuntimeMadeObject& element);
  static std::string Shown(const RuntimeMadeObject& element);  // a name that it got by itself: in the reader's language
};
