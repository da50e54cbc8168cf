#pragma once
#include "app/network/NetView.h"
#include "engine/interface/controls/Control.h"

// One of the surroundings that stand ready in a scene.
struct EnvironementSelectorClass {
  std::string envName;
  Ref<Node> envObject;
};

// Shows one of several surroundings, the same to everybody in the room and to who comes later.
class EnvironementSelector final : public Component {
 public:
  std::vector<EnvironementSelectorClass> envs;
  Ref<NetView> pv;
  std::string currentEnv = "Empty";

  void SelectEnvironement(std::string_view name);  // for the whole room
  bool IsNull() const { return envs.empty() || !envs.front().envObject; }
  void OnCreate() override;

 private:
  const EnvironementSelectorClass* Find(std::string_view name) const;  // by its name in small letters
  void SelectEnvironementEvent(const std::string& name);
  static void KeepOnFloor();
};

// The panel on which people choose them. The button that opens it is only there when there is a choice.
class EnvironementSelectorUI final : public Component {
 public:
  Ref<EnvironementSelector> selector;
  Ref<Button> envBtn;

  void SelectEnvironement(std::string_view name);
  void OnStart() override;
};
