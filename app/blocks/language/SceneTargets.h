#pragma once
#include "app/network/NetView.h"
#include "base/Task.h"

// The things that scripts act on, for everybody in the room.
class SceneTargets {
 public:
  // Finds the thing that a block has chosen. A missing one is logged once for each name: "Move skipped: object 'Door'
  // is not in the room."
  static Node* Resolve(std::string_view selector, std::string_view block);
  // A name that means the same thing on every device.
  static std::string KeyOf(const Node* thing);
  static Node* Find(std::string_view key);
  static NetView* Networked(const Node* thing);  // its view, while we are in a room; else none
  // For the room, as soon as it is ours; here alone outside one. Its scripts end with it.
  static Task<> DeleteAsync(Ref<Node> thing, Cancel cancel);
  // Makes it ours, if its owner lets go of it within two seconds.
  static Task<bool> TakeOwnership(Ref<Node> thing, Cancel cancel);
  // To where its makers have put it, if play has moved it and nobody holds it.
  static Task<> BringHome(Ref<Node> thing);
};
