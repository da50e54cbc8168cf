#pragma once
#include <optional>
#include <string>

#include "base/Math.h"
#include "engine/scene/Component.h"

class Camera;
class Group;
class Image;
class Label;

// The signs that a trainer's hub shows right before the eyes of who wears the headset, over everything else: the pause,
// which covers the whole view, the code while somebody pairs, and an eye while somebody watches.
class HubOverlay final : public Component {
 public:
  static constexpr Color Surface{42 / 255.0f, 55 / 255.0f, 69 / 255.0f, 242 / 255.0f},
      TextPrimary = Color::Hex(0xF3F7FB), TextSecondary = Color::Hex(0xB6C7D6), Accent = Color::Hex(0x22D3EE);
  static constexpr int SortingOrder = 32700;  // above the rays of hands, which lie above all panels

  void SetPairingCode(const std::optional<std::string>& code, const std::string& name);
  void SetWatched(bool watched);
  void SetPause(bool paused, const std::string& message = {});
  bool Paused() const { return paused_; }

  // As long as one lives, the pause is all that cameras see of it: others may look at their pictures.
  class ForOthers {
   public:
    explicit ForOthers(HubOverlay& overlay) : overlay_(overlay) { overlay_.SetOwnAlpha(0); }
    ~ForOthers() { overlay_.SetOwnAlpha(1); }
    ForOthers(const ForOthers&) = delete;

   private:
    HubOverlay& overlay_;
  };

  void OnLateFrame() override;
  void OnDestroy() override;

 private:
  bool ShowsSomething() const { return code_ || paused_ || watched_; }
  void Apply();
  bool Build();
  void SetOwnAlpha(float alpha);

  Ref<Camera> camera_;
  Ref<Node> canvas_, pause_, pairing_, watchedMark_;
  Ref<Group> own_;  // what only the wearer sees
  Ref<Label> digits_, pairer_, message_;
  std::optional<std::string> code_;
  std::string name_, pauseText_;
  bool paused_ = false, watched_ = false;
};
