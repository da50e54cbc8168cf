/*
 * Puts a coloured, round-cornered sheet behind an element's text. Apply merges the element's props
 * with changes made by scripts into look_, and Fit turns look_ into a mesh, a pose and material
 * values, both straight after Apply and on each late frame, as the words may change size or scale.
 * shown_ holds the look last drawn, so a frame without changes ends early. A fairly opaque plate
 * also gets a SignBoard, and then carries a second sheet for the board's back.
 */
#include "app/space/looks/QueltTextPlate.h"

#include "app/interface/kit/QueltTheme.h"
#include "app/space/elements/QueltElementProps.h"
#include "app/space/elements/RuntimeMadeObject.h"
#include "app/space/nodes/ElementText.h"
#include "app/space/nodes/QueltTraitsExempt.h"

namespace {

constexpr float PlateBehind = 0.004f;  // metres

// For the front of a board, and a length further for its back.
const Own<Mesh>& TwoSheets() {
  static const Own<Mesh> mesh = [] {
    auto made = Make<Mesh>(*Mesh::Quad());
    // Scaled in z by Through - 2 * PlateBehind and moved by PlateBehind, this second sheet ends up
    // at Through - PlateBehind, as far inside the far side as the first is from the near one.
    made->Append(*Mesh::Quad(), Matrix4::Pose(Forward, {}));
    made->Changed();
    return made;
  }();
  return mesh;
}

}  // namespace

void QueltTextPlate::Apply(Node& element, const QueltElementProps& props, ElementText* words) {
  auto* made = element.Get<QueltTextPlate>();
  // The change for this person wins over the one for the room; an empty result leaves the prop in
  // force.
  const auto changed = [made](auto Change::* what) {
    return made->flowHere_.*what ? made->flowHere_.*what : made->flow_.*what;
  };
  const bool shown = made ? changed(&Change::shown).value_or(props.plate) : props.plate;
  const bool wanted = shown && !props.spawnpoint && words;
  if (!wanted && !made) return;
  auto& plate = element.Need<QueltTextPlate>();
  plate.words_ = wanted ? words : nullptr;
  plate.look_ = {props.PlateTint(),
                 Clamp01(props.plateRound),
                 std::clamp(props.platePad, 0.0f, 2.0f),
                 props.plateFits,
                 {std::clamp(props.plateWidth, 0.02f, 50.0f), std::clamp(props.plateHeight, 0.02f, 50.0f)},
                 {}};
  // Scripts change the hue alone: the opacity stays that of the props, and with it whether there
  // is a board.
  if (const auto colour = made ? changed(&Change::colour) : std::nullopt)
    plate.look_.colour = {colour->r, colour->g, colour->b, plate.look_.colour.a};
  plate.Fit();
}

void QueltTextPlate::Change::Take(std::optional<bool> show, std::string_view hex) {
  if (show) shown = show;
  if (const auto parsed = Quelt::UI::QueltTheme::TryHex(hex)) colour = parsed;
}

void QueltTextPlate::Flow(Node& element, std::optional<bool> shown, std::string_view colour) {
  auto& plate = element.Need<QueltTextPlate>();
  plate.flow_.Take(shown, colour);
  // Otherwise an older choice for this person would go on hiding the new one for the room.
  if (shown) plate.flowHere_.shown.reset();
  if (!colour.empty()) plate.flowHere_.colour.reset();
  plate.ApplyFlow();
}

void QueltTextPlate::FlowHere(Node& element, std::optional<bool> shown, std::string_view colour) {
  auto& plate = element.Need<QueltTextPlate>();
  plate.flowHere_.Take(shown, colour);
  plate.ApplyFlow();
}

void QueltTextPlate::FlowAsRoom() {
  if (!flowHere_.IsAny()) return;
  flowHere_ = {};
  ApplyFlow();
}

void QueltTextPlate::ApplyFlow() {
  const auto* thing = node().Get<RuntimeMadeObject>();
  Apply(node(), thing ? thing->Props() : QueltElementProps(), node().Below<ElementText>());
}

void QueltTextPlate::Fit() {
  Look look = look_;
  bool shown = words_ && words_->Visible();
  if (shown) {
    look.scale = words_->node().worldScale();
    if (look.fits) {
      Vector2 words = words_->Size();
      shown = words.x > 0 && words.y > 0;
      look.size = words + Vector2{2 * look.pad, 2 * look.pad};
    }
  }
  if (shown && !plate_) Build();
  if (plate_) plate_->node().SetActive(shown);
  if (board_) board_->node().SetActive(shown && HasBoard());
  if (!shown || look == shown_) return;
  shown_ = look;
  // Sizes are metres, so the world scale is divided out: 1.1 m at scale 2 becomes 0.55. The floor
  // keeps a scale of zero from dividing by zero.
  auto share = [](float length, float scale) { return length / std::max(std::abs(scale), 0.0001f); };
  plate_->node().SetLocalPose({0, 0, share(PlateBehind, look.scale.z)}, {},
                              {share(look.size.x, look.scale.x), share(look.size.y, look.scale.y),
                               share(SignBoard::Through - 2 * PlateBehind, look.scale.z)});
  plate_->SetMesh(HasBoard() ? TwoSheets() : Mesh::Quad());
  Material& material = *plate_->material();
  material.SetColor(look.colour);
  material.Set("_Size", Vector4{look.size.x, look.size.y, 0, 0});
  // At most half the shorter side: 1.1 by 0.3 m with round 0.5 gives 0.075.
  const float radius = std::min(look.size.x, look.size.y) * look.round / 2;
  material.Set("_Radius", radius);
  if (!HasBoard()) return;
  board_ = SignBoard::Behind(words_->node());
  board_->node().SetActive(true);
  board_->Fit({look.size, radius, look.colour});
}

// Through a pale plate one sees what lies behind it.
bool QueltTextPlate::HasBoard() const {
  constexpr float Solid = 0.7f;
  return look_.colour.a >= Solid;
}

void QueltTextPlate::Build() {
  Own<Material> material = Material::Of("QUELT/TextPlate");
  Node& node = words_->node().AddChild("TextBackground");
  node.Add<QueltTraitsExempt>();
  plate_ = node.Add<MeshRenderer>([&](MeshRenderer& plate) {
    plate.SetMesh(Mesh::Quad());
    plate.SetMaterial(material);
    plate.shadows = Shadows::Off;
    plate.receivesShadows = false;
    plate.order = -1;  // at a slant, its middle may be nearer than that of the words
  });
  // Fit goes on to compare against this, and so fills in the new plate.
  shown_ = {};
}
