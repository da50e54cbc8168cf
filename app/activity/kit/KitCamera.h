#pragma once
#include <optional>

#include "app/activity/kit/KitFinder.h"
#include "engine/interface/canvas/Quiet.h"
#include "engine/render/Camera.h"
#include "rooms/notebooks/Notebook.h"

class RuntimeMadeObject;

namespace Quelt::Creator {

// The player takes photos of what they see. Frames show which things and characters a photo will name.
class KitCamera final : public KitFinder {
 public:
  static constexpr float Reach = 6;  // metres
  static constexpr size_t MostSubjects = 5;
  static constexpr int Width = 1280;                // pixels
  static constexpr size_t LargestFile = 1'000'000;  // bytes

  static void Open();
  void Shoot();

  struct Subject {
    std::string id, name;
    Rect area;           // on the screen, in pixels
    float distance = 0;  // metres
  };
  static bool CanShow(const RuntimeMadeObject& thing);  // people see it while they play
  static std::vector<Subject> Find(const Camera& eye);  // the largest first
  // Puts the player's present view into the notebook as a photo. No id: that failed.
  static Task<NotePhoto> Photograph(std::vector<Subject> subjects = {});

  void OnCreate() override;
  void OnDisable() override;

 protected:
  std::string_view Tool() const override;
  void Opened() override;
  void Watch() override;
  void Press() override { Shoot(); }

 private:
  void Build();
  void BuildBar();
  void Count();
  void Mark();
  Task<> Take(std::vector<Subject> subjects);
  void ShowSaved(const std::string& words, const std::string& link) const;

  Live<std::optional<Quiet>> quiet_;
  std::optional<float> distance_;  // of the view behind the player, before
  std::vector<Subject> subjects_;
  std::vector<Ref<Box>> marks_;
  Ref<Box> layer_;
  Ref<Label> count_;
  Ref<QueltButton> shutter_;
  Ref<Image> flash_;
  double nextFind_ = 0;
  float light_ = 0;
  bool taking_ = false;
};

}  // namespace Quelt::Creator
