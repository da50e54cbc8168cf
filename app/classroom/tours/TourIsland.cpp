/*
 * Finds places and things on the island and arranges them for the learner: names, the painting,
 * and where the learner stands. Places come from the anchors in the plan of the loaded
 * surroundings, pieces from fixed ids. Either may be missing, so lookups can come back empty, and
 * the methods here then leave things as they are.
 */
#include "app/classroom/tours/TourIsland.h"

#include "app/backend/session/QueltTutorialSession.h"
#include "app/interface/kit/QueltLoc.h"
#include "app/people/headset/QueltXRRig.h"
#include "app/people/moving/CameraOrbit.h"
#include "app/people/moving/PlayerMovement.h"
#include "app/people/players/MyFeet.h"
#include "app/space/pictures/ViewImageOnClick.h"
#include "app/space/surroundings/Surroundings.h"
#include "base/AlongGround.h"
#include "engine/bundles/Resources.h"
#include "engine/device/Texture.h"
#include "engine/physics/Collider.h"

namespace Quelt::Tutorial {

std::optional<FurnishedSpace::Place> TourIsland::Anchor(std::string_view name) {
  const Surroundings* ground = Surroundings::Here.Get();
  // Empty also while no surroundings are loaded, or when they have no plan.
  if (!ground || !ground->Plan()) return {};
  for (const FurnishedSpace::Place& place : ground->Plan()->Places("anchors")) {
    if (place.what == name) return place;
  }
  return {};
}

// ---- its pieces

std::string_view TourIsland::PieceId(std::string_view name) {
  // Any name but the first three gets 770004, so a misspelt one leads to that piece and not to
  // nothing.
  return name == "TUT_Lantern"    ? "770001"
         : name == "TUT_Switch"   ? "770002"
         : name == "TUT_LampPost" ? "770003"
                                  : "770004";
}

RuntimeMadeObject* TourIsland::Piece(std::string_view name) { return RuntimeMadeObject::WithId(PieceId(name)); }

Node* TourIsland::ThingAt(std::string_view anchor) {
  const std::string_view name = anchor == "LanternTable" ? "TUT_Lantern" : anchor == "Switch" ? "TUT_Switch" : "";
  RuntimeMadeObject* piece = name.empty() ? nullptr : Piece(name);
  return piece ? &piece->node() : nullptr;
}

void TourIsland::NamePieces() {
  for (const std::string_view key : QueltTutorialSession::PieceKeys) {
    // Takes what follows the last slash. A key without one is used whole, since npos + 1 is 0.
    RuntimeMadeObject* piece = Piece(key.substr(key.rfind('/') + 1));
    if (piece) piece->ShowName(UI::QueltLoc::Get(QueltTutorialSession::PieceNameKey(key)));
  }
  auto* island = Surroundings::Here ? Surroundings::Here->node().Get<RuntimeMadeObject>() : nullptr;
  if (island) island->ShowName(UI::QueltLoc::Get("tutorial.ui.island"));  // blocks offer it too
}

// ---- who learns

void TourIsland::PutPlayerAtStart(bool always) {
  constexpr float Near = 3, Above = 0.1f, LooksDown = 14;  // metres, degrees
  const std::optional<FurnishedSpace::Place> start = Anchor("Spawn");
  PlayerMovement* player = PlayerMovement::Instance();
  if (!start || !player) return;
  // In a headset the rig is moved, whatever "always" says.
  if (QueltXRRig* rig = QueltXRRig::Current.Get()) return rig->TeleportTo(start->position, start->heading);
  const Vector3 way = player->node().position() - start->position;
  // Only the distance along the ground counts: 2 m away and 5 m up is still near. The view below
  // is turned in either case.
  if (always || AlongGround(way).Length() > Near) {
    player->changeMyPosition(start->position + Up * Above);
    player->node().SetRotation(Quaternion::Around(Up, start->heading));
  }
  if (CameraOrbit* view = CameraOrbit::Current()) {
    view->xDeg = start->heading;
    view->yDeg = LooksDown;
  }
}

bool TourIsland::PlayerFell() {
  const std::optional<Vector3> feet = MyFeet();
  // While there are no feet to measure, nobody has fallen.
  return feet && feet->y < TooLow;
}

// ---- the painting

// One can look at it closely, as at every picture that makers hang up.
void TourIsland::HangPicture(Node& parent) {
  constexpr float BeforeTheWall = 0.03f;
  const std::optional<FurnishedSpace::Place> place = Anchor("Painting");
  const Own<Texture> drawn = Resources::Get<Texture>("pictures/island");
  if (!place || !drawn) return;
  // Surroundings and plan need no check here, as Anchor() has just found a place in them.
  const float wide = Surroundings::Here->Plan()->Size("pictures").x;
  const Vector3 towards = Quaternion::Around(Up, place->heading) * Forward;
  Node& picture = parent.AddHiddenChild(UI::QueltLoc::Get("tutorial.ui.painting"));
  picture.SetLocalPose(place->position + towards * BeforeTheWall, Quaternion::Around(Up, place->heading + 180), One);
  auto& shown = picture.Add<SpriteRenderer>();
  // Pixels per unit make the painting as wide as planned: 1024 pixels over 2 m would be 512 a
  // metre. Its height follows from the image.
  shown.SetSprite(Make<Sprite>(drawn, SpriteBorders{}, static_cast<float>(drawn->width()) / wide));
  const Vector2 size = shown.sprite()->size() * (1 / shown.sprite()->pixelsPerUnit);
  picture.Add<Collider>([&](Collider& made) { made.SetBox({}, {size.x, size.y, 0.02f}); });
  picture.Add<ViewImageOnClick>();
  // Shown last, when sprite, collider and click are all in place.
  picture.SetActive(true);
}

}  // namespace Quelt::Tutorial
