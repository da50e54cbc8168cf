#pragma once
#include <cstdint>

#include "base/AnyOf.h"
#include "base/PerRun.h"
#include "engine/physics/Physics.h"
#include "engine/scene/Node.h"

// The base of components that can be pointed at, clicked and dragged in the world.
class PointerTarget {
 public:
  enum Message : uint8_t { Press, Release, Click, Drag, Enter, Over, Leave };  // a click: let go where it was pressed
  virtual void OnPointer(Message message) = 0;
  virtual bool Hears(Message message) const { return true; }

 protected:
  ~PointerTarget() = default;
};

// Tells the things under the mouse or the first finger. Of a collider and the body it belongs to, the first that
// hears a message gets it. What lies under the interface is told as well: those told ask for it where it matters.
class WorldPointer {
 public:
  static void Begin();                 // at the start of the program: joins the frame
  static void SetActive(bool active);  // a headset has rays instead, and its mouse belongs to the interface
  static Node* Hovered();              // the node of the collider under the pointer

  // To all components of a node that hear it; false if there is none.
  static bool Send(Node& node, PointerTarget::Message message);
  // Whether the node wants to be pointed at at all; to be told when a pointer leaves doesn't count.
  static bool Answers(const Node& node);
  static bool Answers(const Physics::Hit& hit);  // what was hit, or its body

  // The first thing on a ray that pointers don't pass.
  static bool Meet(Ray ray, float length, uint32_t layers, Physics::Hit& hit);
  static inline PerRun<AnyOf<const Collider&>> Passes;  // they go through such a thing as if it wasn't there

 private:
  static void Update();
};
