#pragma once
#include "base/Only.h"
#include "engine/scene/Node.h"

// What the bar of tools does with the things that are selected, and the button in the room's menu that begins editing,
// for those who may.
class ObjectsEditor final : public Component {
 public:
  static inline Only<ObjectsEditor> Instance;
  static void Build(Node& root);
  static void AddButton();  // to the rail of all rooms
  static void AddChips();   // to the bar of tools

  void OnCreate() override;
  void OnStart() override;

 private:
  void ShowMay();
};
