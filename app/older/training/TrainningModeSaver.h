#pragma once
#include "base/Only.h"
#include "engine/scene/Component.h"

class RuntimeMadeObject;
struct TranningObject;

// Whoever practises alone in a scene can keep how its things stand, on this device.
class TrainningModeSaver final : public Component {
 public:
  static constexpr std::string_view Folder = "TrainingSaves";
  static inline Only<TrainningModeSaver> instance;

  static bool IsTraining();  // one is in a scene to practise
  static std::vector<RuntimeMadeObject*> getListOfObjects();
  static void OnClickSaveBtn();

  void OnCreate() override { instance = this; }

 private:
  static TranningObject Describe(const RuntimeMadeObject& element);
};
