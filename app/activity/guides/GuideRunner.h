#pragma once
#include <memory>

#include "app/activity/guides/GuideTargets.h"
#include "app/activity/guides/QueltGuide.h"
#include "base/Only.h"
#include "engine/scene/Component.h"

class QueltOutlineShell;

namespace Quelt::Creator {

class GuideArrow;
class GuideTrail;

// Draws all guides of the player here, in each frame. Those of scripts fade where one has arrived, and come
// back when one leaves; those of tasks stay until the task is done. Arrows and lines of both would lead to different
// places at once: only those of whoever began to lead last are seen.
class GuideRunner final : public Component {
 public:
  static constexpr float Near = 1.5f;  // metres: there
  static constexpr float FadeSeconds = 0.4f;
  static void Ensure();
  GuideRunner();
  ~GuideRunner() override;
  void OnFrame() override;

 private:
  static inline Only<GuideRunner> instance_;
  struct Drawn {  // of one guide
    Ref<GuideHandle> guide;
    Ref<Node> target, beacon, ring;
    Ref<QueltOutlineShell> outline;
    Ref<Node> outlined;
    std::unique_ptr<GuideTrail> trail;
    std::unique_ptr<GuideArrow> arrow;
    float fade = 1;
    bool IsSeen() const { return fade > 0.01f; }
    void Clear();
  };
  std::string_view WhoLeads() const;  // the key of their guides
  void Draw(Drawn& drawn, bool shown, const std::optional<Vector3>& feet, bool leads);
  static void DrawBeacon(Drawn& drawn, Vector3 place, float away);
  static void DrawOutline(Drawn& drawn, Node& shape);
  Live<std::vector<std::unique_ptr<Drawn>>> drawn_;
  Live<std::vector<Vector3>> pointedAt_;  // by the arrows of this frame
};

}  // namespace Quelt::Creator
