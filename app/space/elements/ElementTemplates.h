#pragma once
#include <functional>

#include "engine/scene/Node.h"

// What elements are made from, by the names that go through the room.
class ElementTemplates {
 public:
  // Gives every element one of these, whatever it shows: `ElementTemplates::AddToAll<ElementPhysics>()`.
  template <std::derived_from<Component> T>
  static void AddToAll() {
    Extend([](Node& element) { element.Add<T>(); });
  }
  static void Add(const char* name, void (*fill)(Node& element));
  static void AddAt(std::string path, std::function<void(Node& element)> fill);  // under any name
  static void MakeElement(Node& root);                                           // gives it what every element has

 private:
  static void Extend(void (*add)(Node& element));
};
