/*
 * Declares a preview that owns a filmed model stage, the angles from which it is seen and, for
 * models with views, a tour through them. Motion, Clip, State and Tour answer null while what they
 * look for is absent, and the timeline methods test for that, so the window may call them before
 * loading is done.
 */
#pragma once
#include <optional>

#include "app/making/library/preview/QueltEnvironmentTour.h"
#include "app/making/library/preview/QueltModelStage.h"
#include "app/making/library/preview/QueltPreviewStage.h"

// A model, to be turned and seen from near, and to be walked through where it has views. Its movements can be played.
class QueltPreviewModelStage final : public QueltPreviewStage {
 public:
  static constexpr int Film = 768;  // pixels high
  static constexpr float WidestShape = 2.4f, RestYaw = -28, RestPitch = 18, EnvironmentYaw = 152;

  std::string Facts() override;
  std::string_view HintKey() override;
  void Build(Box& panel, const Quelt::UI::QueltTheme& theme) override;
  void Tick() override;
  void Drag(Vector2 by) override;
  void Zoom(float by) override;
  void Recentre() override;
  void Dispose() override;

  bool Plays() override { return !names_.empty(); }
  std::vector<std::string> Choices() override { return names_; }
  int Chosen() override { return chosen_; }
  void Choose(int which) override;
  bool Playing() override { return Motion() && Motion()->Playing(); }
  void Play() override;
  void Pause() override;
  float Progress() override;
  void Seek(float share) override;
  double Length() override { return Clip() ? Clip()->length : 0; }
  double At() override;

  // ---- where there are views
  QueltEnvironmentTour* Tour() { return tour_ ? &*tour_ : nullptr; }
  // Both are tested, so whoever gets true may use tour_ directly.
  bool Inside() const { return inside_ && tour_; }  // at one of them, or on the way
  std::vector<std::string> ViewNames() const;
  void Overview();
  void Spot(int which, bool relative);
  void Smooth(bool on);

 private:
  Task<> Load(int width);
  void Redraw();
  ClipPlayer* Motion() const { return stage_ ? stage_->Motion() : nullptr; }
  const AnimationClip* Clip() const;
  ClipPlayer::State* State() const;

  Own<QueltModelStage> stage_;
  Ref<TextureImage> screen_;
  Ref<Image> dark_;
  // Filled by Load in the order of the stage's clips; chosen_ is a place in both lists.
  std::vector<std::string> names_;
  int chosen_ = 0;
  // restYaw_ is where Recentre returns to. It starts like yaw_ and becomes EnvironmentYaw once
  // views are found.
  float restYaw_ = RestYaw, yaw_ = RestYaw, pitch_ = RestPitch, zoom_ = 1;
  // Set by Load only if the model has views, and so also the mark of a place as opposed to a
  // single thing.
  std::optional<QueltEnvironmentTour> tour_;
  bool inside_ = false;
};
