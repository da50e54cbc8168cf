#pragma once
#include <optional>

#include "app/older/training/Target.h"
#include "base/Only.h"
#include "engine/scene/Component.h"

// Keeps the training targets of a scene on its author's device, and shows them to a room.
class TargetsCreator final : public Component {
 public:
  static constexpr std::string_view Folder = "Targets";
  static inline Only<TargetsCreator> Instance;

  static bool MayWrite();  // an administrator who practises in the scene
  static bool MayShow();   // the same in a room to learn in, once there are targets

  std::optional<std::vector<std::string>> getListOfJson() const;  // the lines of the file; none where there is none
  std::vector<Target> getListOfObjects() const;
  bool DoesTargetExist(std::string_view targetName) const;
  static std::vector<Target> getListOfTargetsFromJsoNString(const std::vector<std::string>& jsons);
  static std::vector<TargetsStep> getStepsFromJson(const std::vector<std::string>& jsons);
  static std::string makeStep(std::string title, std::string description, float estimatedTime, std::string picture);
  static std::string makeTarget(std::string title, float time, std::vector<std::string> steps);
  bool SaveTarget(const std::string& json) const;  // false: it couldn't be written

  void onClickCreateTarget();
  void onClickLoadObjects() const;

  void OnCreate() override { Instance = this; }
};
