#pragma once
#include <string_view>

#include "engine/scene/Node.h"

// For components whose operations are called by name, as scenes note them: "Activate".
class CallableByName {
 public:
  virtual ~CallableByName() = default;
  virtual bool OnMessage(std::string_view name) = 0;  // whether it knows that name
};

inline bool SendMessage(Component& to, std::string_view name) {
  auto* handler = As<CallableByName>(to);
  return handler && handler->OnMessage(name);
}
