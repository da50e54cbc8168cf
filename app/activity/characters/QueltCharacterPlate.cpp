/*
 * Builds a small name plate in the world: a name, a fainter role after it, and a rounded ground
 * with a rim behind both. Make() creates the node and builds its parts once, and Show() and
 * Place() rely on those parts, so a plate has to come from there. Show() measures the two texts
 * and lays out the plate anew, while Place() moves it over a head. Sizes are in units of the
 * interface, which the scale of the node turns into metres.
 */
#include "app/activity/characters/QueltCharacterPlate.h"

#include "app/interface/kit/QueltSprites.h"
#include "app/interface/kit/QueltUIFactory.h"
#include "app/interface/screen/QueltPhoneSize.h"
#include "app/people/players/QueltTagFacing.h"
#include "engine/interface/canvas/Canvas.h"
#include "engine/scene/Scene.h"

namespace Quelt::Creator {

using Factory = UI::QueltUIFactory;

namespace {
constexpr Color Edge{0.36f, 0.24f, 0.13f, 0.3f}, Ground{1, 0.99f, 0.97f, 0.95f}, NameInk{0.024f, 0.133f, 0.165f, 1},
    Faint{0.27f, 0.36f, 0.40f, 1};
constexpr float Rim = 0.9f, Gap = 2;  // units: around the plate, and before the role
}  // namespace

QueltCharacterPlate& QueltCharacterPlate::Make() {
  auto& plate = Scenes::Active().Add("CharacterNamePlate").Add<QueltCharacterPlate>();
  plate.Build();
  return plate;
}

void QueltCharacterPlate::Build() {
  node().Add<Canvas>([](Canvas& canvas) {
    canvas.SetKind(Canvas::Kind::World);
    canvas.textSharpness = 14;
  });
  constexpr float OnPhones = 1.45f;  // as large as the names of players there
  // A plate of 6 units is 6 * 0.025 = 0.15 m tall, and on phones 0.15 * 1.45 = about 0.22 m.
  node().SetLocalScale(One * (Unit * (UI::QueltPhoneSize::IsPhone() ? OnPhones : 1)));
  node().Need<Box>().SetSize({40, 10});
  const auto image = [&](const char* name, Color colour, float sharpness) {
    Image& made = Factory::Rect(node(), name).node().Add<Image>([](Image& one) { one.pointerTarget = false; });
    made.SetSprite(UI::QueltSprites::Rounded(48)).SetMode(Image::Mode::Sliced).SetMultiplier(sharpness);
    made.SetColor(colour);
    return Ref<Image>(made);
  };
  rim_ = image("Rim", Edge, 13.9f);
  plate_ = image("BG", Ground, 16);
  const auto words = [&](const char* name, Color colour) {
    Label& made = Factory::Rect(node(), name).node().Add<Label>();
    made.SetTags(false)
        .SetWrap(false)
        .SetOverflow(Overflow::Ellipsis)
        .SetSize(3.2f)
        .SetAlign(AlignX::Left, AlignY::Middle);
    made.SetColor(colour);
    made.pointerTarget = false;
    return Ref<Label>(made);
  };
  name_ = words("Name", NameInk);
  role_ = words("Role", Faint);
  QueltTagFacing::On(&node(), Tall + Rim);
}

void QueltCharacterPlate::Place(Vector3 head, float over) {
  node().SetPosition(head + Up * over);
  node().Get<QueltTagFacing>()->StandOver(head);
}

void QueltCharacterPlate::Show(const std::string& name, const std::string& role) {
  name_->SetText(name);
  role_->SetText(role.empty() ? "" : "·  " + role);
  // The name takes its room first, and the role gets what is left of MostWords. With a name of 20
  // and a role of 50 units, the role is cut to 56 - 20 - 2 = 34, and the whole is 56 wide.
  // Positions count from the middle: the name is centred at (20 - 56) / 2 = -18, the role at (56 -
  // 34) / 2 = 11.
  const float first = std::min(name_->Preferred().x + 0.1f, MostWords);
  const float rest = role.empty() ? 0 : std::min(role_->Preferred().x + 0.1f, std::max(MostWords - first - Gap, 0.0f));
  const float width = first + (rest > 0 ? Gap + rest : 0);
  name_->box().SetSize({first, Tall}).SetAnchoredPosition({(first - width) / 2, 0});
  role_->box().SetSize({rest, Tall}).SetAnchoredPosition({(width - rest) / 2, 0});
  // A name of 54 units or more leaves nothing for the role, which is then hidden like an empty
  // one.
  role_->node().SetActive(rest > 0);
  plate_->box().SetSize({width + 2 * Pad, Tall});
  rim_->box().SetSize({width + 2 * Pad + Rim, Tall + Rim});
}

}  // namespace Quelt::Creator
