#pragma once
#include <functional>

#include "base/data/Json.h"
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
  // A block that new ones have in their properties, unless whoever places them brings their own: a chair is a seat.
  static void StartWith(std::string path, std::string kind, Json block);
  static std::string NewProperties(const std::string& path, std::string properties);

 private:
  static void Extend(void (*add)(Node& element));
};
