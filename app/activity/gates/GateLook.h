#pragma once
#include "app/people/pointing/Presence.h"
#include "engine/physics/Collider.h"
#include "engine/render/Renderer.h"
#include "engine/scene/Off.h"

namespace Quelt::Creator {

struct MovingPart;
class QueltGate;

// The look of a gate, and the bodies that people bump into: the drawn kinds, the parts of a door as they open, and the
// body that bars the way.
class GateLook final : public Object {
 public:
  explicit GateLook(QueltGate& gate) : gate_(gate) {}
  ~GateLook() override;
  void Build(bool editing);
  void Open(float share);                // 0: closed
  void Turn(float seconds, int passes);  // the arms of a turnstile, as many have gone through
  bool turning() const { return armsAt_ != armsTo_; }
  void Bar(bool bars, bool editing);
  const Bounds& body() const { return body_; }  // seen from the gate
  const Collider* blocker() const { return blocker_.Get(); }
  void Say(const std::string& words);

 private:
  struct Part {
    Ref<Node> node;
    Vector3 position;
    Quaternion rotation;
    const MovingPart* leaf = nullptr;  // of a ready-made door, in its frame
  };
  void TakeLeaves(Node& node);
  void Draw(bool editing);
  void DrawBarrier();
  void DrawWall();
  void DrawTurnstile();
  void TakeRest();
  void PutBack();
  void Fade(float share);
  Bounds LocalBounds() const;

  QueltGate& gate_;
  Ref<Node> drawing_, arms_;
  Ref<Component> label_;
  Ref<Collider> blocker_;
  std::vector<std::pair<Ref<Renderer>, Color>> band_;
  std::vector<Part> rest_, leaves_;      // of a door, closed
  std::vector<Off> hidden_;              // the door itself while it fades
  std::optional<Presence::Limit> gone_;  // once it has faded
  Ref<Node> fading_;                     // and what one sees of it then
  std::vector<Off> passable_;            // its own bodies while it is open
  Bounds body_;
  float armsAt_ = 0, armsTo_ = 0;
  int turned_ = -1;
  bool moved_ = false;
};

}  // namespace Quelt::Creator
