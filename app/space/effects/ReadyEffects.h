#pragma once
#include <span>
#include <string_view>

class Node;

// What makers put into a space to be seen only: fire, rain, confetti. Their templates are named "Effects/Fire". Each
// stands on its node's place, a few metres high at most.
class ReadyEffects {
 public:
  struct Effect {
    std::string_view name, key, icon;  // the key of what people call it
    float height, width;               // metres, of what one sees of it
    void (*build)(Node& node);
  };
  static std::span<const Effect> All();
  static const Effect* Named(std::string_view name);
};
