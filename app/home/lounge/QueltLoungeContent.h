#pragma once
#include "engine/animation/AnimatorPlan.h"
#include "engine/render/Environment.h"
#include "engine/render/Material.h"
#include "engine/scene/Node.h"

class ParticleRenderer;

// The light of the hall. While somebody stands there it wins over that of the room above, and nothing of the room's own
// light is lost.
class QueltLoungeLighting final : public Component {
 public:
  Environment hall;  // where the hall stands
  void Apply();
  void Restore();
};

// The hall itself: everything in it hangs below, and finds it among its parents.
class QueltLoungeContent final : public Component {
 public:
  Ref<Node> spawn;  // where one arrives; the hall's own place if none is set
  Ref<QueltLoungeLighting> lighting;
  Own<AnimatorPlan> walk;
  Own<Material> glove, cuff;
  Ref<ParticleRenderer> appear;  // around somebody who has just been dressed
  Event<> Opened, Closing;
};
