/*
 * Draws an outline in two steps with two materials of one shader: the mask marks the pixels of the
 * thing and of one's own body, then the line is painted around them. Build makes the shell on its
 * own node in the active scene and keeps the root it follows. While enabled, the shell listens to
 * the collecting of draw lists and adds the root's renderers to each list that has a camera.
 */
#include "app/people/pointing/QueltOutlineShell.h"

#include "app/files/models/QueltShaderWarmup.h"
#include "app/interface/kit/EditMarks.h"
#include "app/interface/kit/QueltParts.h"
#include "app/people/avatars/OwnBodyFade.h"
#include "app/people/players/PlayerNetworkSetup.h"
#include "engine/render/DrawList.h"
#include "engine/scene/Scene.h"

namespace {

// One's own body stands between the eye and what one looks at: the line doesn't run across it.
void MarkOwnBody(DrawList& list, const Material& mask) {
  // Nothing is marked without a player or model, or while the body is thin, so the line may then
  // run across it.
  const PlayerNetworkSetup* me = PlayerNetworkSetup::Instance.Get();
  if (!me || !me->model() || OwnBodyFade::Thin(me->node())) return;
  list.Paint(&mask);
  for (Renderer* part : Quelt::UI::QueltParts::Renderers(me->model())) {
    const bool isSeen = part->ActiveAndEnabled() && !part->hiddenByOthers();  // who flies sees through their own body
    // The node's layer picks one bit of the sight's mask: layer 5 reads bit 5. The & 31 keeps the
    // shift within 32 bits.
    if (isSeen && list.sight().layers >> (part->node().layer & 31) & 1) part->List(list);
  }
}

}  // namespace

void QueltOutlineShell::Boot() {
  QueltShaderWarmup::Begins->Listen(
      Action<Camera&>([](Camera& eye) { QueltShaderWarmup::TryOn(eye, Material::Of("QUELT/EditOutline")); }));
}

QueltOutlineShell& QueltOutlineShell::Build(Node& root, int queue) {
  // The name given is the pass switched off, so mask_ keeps marking and line_ keeps drawing. With
  // BelowPrompts they get queues 2998 and 2999: every mark has to be there before any line.
  auto paint = [](const char* without, int queue) {
    Own<Material> made = Material::Of("QUELT/EditOutline");
    made->SetPass(without, false);
    made->SetQueue(queue);
    return made;
  };
  return Scenes::Active().Add("SelectionOutline").Add<QueltOutlineShell>([&](QueltOutlineShell& shell) {
    shell.root_ = root;
    shell.mask_ = paint("Outline", queue);
    shell.line_ = paint("Mask", queue + 1);
    // In play the line is only where one sees the thing. Who edits finds it behind others, too.
    if (queue == BelowPrompts) shell.line_->Set("_ZTest", static_cast<float>(Compare::LessOrEqual));
  });
}

// Colour and width reach the material only here, so a change of `pixels` needs another call.
void QueltOutlineShell::Paint(const Color& colour) {
  line_->SetColor(colour);
  line_->Set("_OutlinePixels", pixels);
}

void QueltOutlineShell::OnEnable() { DrawList::collecting().Listen(this, &QueltOutlineShell::Draw); }
void QueltOutlineShell::OnDisable() { DrawList::collecting().Stop(this, &QueltOutlineShell::Draw); }

void QueltOutlineShell::Draw(DrawList& list) {
  if (!list.sight().camera || !root_) return;  // mirrors don't show it
  MarkOwnBody(list, *mask_);
  for (Renderer* renderer : Quelt::UI::QueltParts::Renderers(root_.Get())) {
    const Node& node = renderer->node();
    if (!renderer->ActiveAndEnabled() || !(list.sight().layers >> (node.layer & 31) & 1)) continue;
    if (node.Get<EditExcludeFromBounds>() || node.Above<EditNoOutline>()) continue;
    for (const auto& paint : {mask_, line_}) {
      list.Paint(paint.Get());
      renderer->List(list);
    }
  }
  // Takes the outline material off the list again, so that it isn't left set for whatever is
  // listed next.
  list.Paint(nullptr);
}
