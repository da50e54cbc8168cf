/*
 * Dresses the people in the room in the accessories and tint of their role and writes the words
 * and dot of their name plate. Boot puts a QueltOutfit on the player template; a change of role,
 * team, setup or language only marks it stale, and OnLateFrame calls Dress when its turn comes, as
 * it does when the model has been exchanged. Dress hands role, team and model to WornOutfit, which
 * adds pieces, swaps meshes and sets colours, and keeps a record of each so that TakeOff can undo
 * them.
 */
#include "app/activity/roles/QueltOutfit.h"

#include <limits>
#include <ranges>

#include "app/activity/players/QueltPlayers.h"
#include "app/activity/roles/QueltAccessories.h"
#include "app/files/models/QueltMeshLods.h"
#include "app/interface/kit/QueltTheme.h"
#include "app/interface/panels/CreatorUI.h"
#include "app/people/players/AvatarOf.h"
#include "app/people/players/QueltTagFacing.h"
#include "base/Text.h"
#include "content/people/PersonModel.h"
#include "engine/animation/Animator.h"
#include "engine/render/SkinnedRenderer.h"
#include "engine/scene/Clock.h"
#include "engine/scene/Layers.h"
#include "engine/scene/Scene.h"

namespace Quelt::Creator {

using People = QueltPlayers;

namespace {

// The same bone in a copy of the model.
Node* Twin(const Node& bone, const Node& model, Node& copy) {
  // The path is gathered by names from the bone upwards, such as Hips/Spine/Head, so the copy must
  // have the same names; a bone that is not below the model gives null.
  std::string path;
  for (const Node* at = &bone; at != &model; at = at->parent()) {
    if (!at) return nullptr;
    path = path.empty() ? at->name : at->name + "/" + path;
  }
  return copy.Child(path);
}

bool IsTop(const Renderer& renderer) {
  const std::string name =
      Text::Lower(renderer.node().name + " " + (renderer.material() ? renderer.material()->name : std::string()));
  const auto has = [&](std::string_view word) { return name.find(word) != std::string::npos; };
  // The bare word top is weak: it also fits hair or a head piece, so those two words rule it out,
  // though not the three before it.
  return has("outfit_top") || has("shirt") || has("jacket") || (has("top") && !has("hair") && !has("head"));
}

PerRun<int> dressedThisFrame;
PerRun<int64_t> dressedAt;

// Many people may get a role at once: no frame has to dress them all.
bool MayDressNow() {
  constexpr int Most = 2;
  // The first to ask in a new frame sets the count back. With five people stale, two are dressed
  // in this frame, two in the next and one after that.
  if (std::exchange(dressedAt.Get(), Clock::Frame()) != Clock::Frame()) dressedThisFrame = 0;
  return dressedThisFrame.Get()++ < Most;
}

}  // namespace

void WornOutfit::Wear(const RoleDef& role, const TeamDef* team, Node& model, const Animator* animator,
                      const Node* moved) {
  const Color tint = QueltOutfit::TintOf(role, team);
  Look look{Ref<Node>(model), role.outfit.accessories, tint};
  // Nothing is done for the same model, accessories and tint, so a needless refresh costs little;
  // TakeOff clears look_, which lets the next Wear through.
  if (look_ == look) return;
  TakeOff();
  look_ = std::move(look);
  std::optional<Body> body;
  for (const std::string& id : role.outfit.accessories) {
    const Accessory* accessory = QueltAccessories::Get(id);
    // An accessory without a wear function stands for a dyed top and needs no measured body.
    if (accessory && !accessory->wear) TintTop(model, tint);
    if (!accessory || !accessory->wear) continue;
    if (!body) {
      // Read once for all accessories. Where the measured node is not the model itself, the joints
      // are then replaced by their twins, so that pieces hang on the model.
      body = Body::Read(animator, moved ? *moved : model);
      if (!body) {
        look_ = std::nullopt;  // once it can be measured
        continue;
      }
      for (Body::Joint* joint : {&body->hips, &body->chest, &body->neck, &body->head}) {
        if (moved && joint->node) joint->node = Ref<Node>(Twin(*joint->node, *moved, model));
      }
      for (Ref<Node>* joint : {&body->thighs[0], &body->thighs[1], &body->knees[0], &body->knees[1]}) {
        if (moved && *joint) *joint = Ref<Node>(Twin(**joint, *moved, model));
      }
    }
    head_ = body->head.node;
    Wardrobe wardrobe(*body, tint);
    accessory->wear(wardrobe);
    pieces_.insert(pieces_.end(), wardrobe.pieces.begin(), wardrobe.pieces.end());
    for (const Hat& hat : wardrobe.hats) TuckHair(model, *body, hat);
  }
}

// Hair that would stick out of a hat is pressed into it.
void WornOutfit::TuckHair(Node& model, const Body& body, const Hat& hat) {
  for (SkinnedRenderer* part : model.AllBelow<SkinnedRenderer>()) {
    const auto here = part->mesh() && part->mesh()->readable() ? body.From(*part) : std::nullopt;
    if (!here) continue;
    Own<Mesh> tucked;
    const std::vector<Vector3>& corners = part->mesh()->positions;
    for (size_t i = 0; i < corners.size(); ++i) {
      const Vector3 from = here->Point(corners[i]) - hat.middle;
      const Vector3 at{Dot(from, body.right), Dot(from, body.up), Dot(from, body.forward)};
      // How far out the corner lies, as a multiple of the hat's ellipsoid. With a radius of 0.1, a
      // corner 0.15 to the right gives 1.5 and is drawn in to 0.15 / 1.5 = 0.1, on the surface.
      const float out = Vector3{at.x / hat.radii.x, at.y / hat.radii.y, at.z / hat.radii.z}.Length();
      if (at.y < hat.from || out <= 1) continue;
      // Copied at the first corner that has to move; parts with none keep the mesh they have, and
      // corners goes on reading the old one.
      if (!tucked) tucked = Make<Mesh>(*part->mesh());
      const Vector3 in = at / out;
      tucked->positions[i] = here->Inverse().Point(body.At(hat.middle, in.x, in.y, in.z));
    }
    if (tucked) Change(*part, tucked);
  }
}

void WornOutfit::Change(Renderer& part, const Own<Mesh>& mesh) {
  // Noted before SetMesh, as part.mesh() would otherwise be the new mesh and TakeOff could not go
  // back.
  tinted_.push_back({Ref<Renderer>(&part), part.mesh()});
  mesh->Changed();
  part.SetMesh(mesh);
  QUELT::GlbTools::QueltMeshLods::Generate({Ref<Mesh>(mesh.Get())}).Forget();
}

void WornOutfit::TintTop(Node& model, Color tint) {
  const Color colour = Lerp(tint, Color{1, 1, 1, 1}, 0.25f);
  for (Renderer* part : model.AllBelow<Renderer>()) {
    // DyeShirt comes first, because a colour over the whole part would also cover the skin that
    // shares its mesh.
    if (!part->material() || DyeShirt(*part, colour) || !IsTop(*part)) continue;
    Overrides values;
    if (const Shader::Property* main = part->material()->shader().MainColor()) values.Set(main->id, colour);
    part->SetOverrides(values);
    // No mesh here tells TakeOff to clear the overrides instead.
    tinted_.push_back({Ref<Renderer>(part), nullptr});
  }
}

// Our own people are painted corner by corner, clothes and skin in one. The folds keep their shadows.
bool WornOutfit::DyeShirt(Renderer& part, Color colour) {
  const Own<Mesh> mesh = part.mesh();
  if (!mesh || !mesh->readable() || part.material()->name != "Person") return false;
  const auto isShirt = [](const Color& corner) { return std::abs(corner.a - PersonModel::ShirtCover) < 0.001f; };
  const auto light = [](const Color& corner) { return std::max({corner.r, corner.g, corner.b}); };
  float brightest = 0;
  for (const Color& corner : mesh->colors) {
    if (isShirt(corner)) brightest = std::max(brightest, light(corner));
  }
  // No shirt corner, or only black ones: there is nothing to divide by, and TintTop goes on to
  // IsTop.
  if (brightest <= 0) return false;
  auto dyed = Make<Mesh>(*mesh);
  for (Color& corner : dyed->colors) {
    if (!isShirt(corner)) continue;
    // With a brightest corner of 0.8, one of 0.4 gets half the colour. The alpha is kept, as it
    // marks the shirt for a later dyeing.
    const float shade = light(corner) / brightest;
    corner = {colour.r * shade, colour.g * shade, colour.b * shade, corner.a};
  }
  Change(part, dyed);
  return true;
}

void WornOutfit::GoWithOwnBody() {
  static const auto body = static_cast<uint8_t>(Layers::Number("LocalAvatarBody")),
                    head = static_cast<uint8_t>(Layers::Number("LocalAvatarHead"));
  for (const Ref<Node>& piece : pieces_) {
    if (piece) piece->layer = head_ && piece->IsBelow(*head_) ? head : body;
  }
}

float WornOutfit::Top() const {
  // With nothing worn the lowest float comes back, not 0, so callers have to expect it.
  float top = std::numeric_limits<float>::lowest();
  for (const Ref<Node>& piece : pieces_) {
    for (const Renderer* part : piece ? piece->AllBelow<Renderer>() : std::vector<Renderer*>())
      top = std::max(top, part->WorldBounds().max.y);
  }
  return top;
}

void WornOutfit::TakeOff() {
  look_ = std::nullopt;
  for (const Ref<Node>& piece : std::exchange(pieces_, {})) {
    if (piece) DestroyNow(*piece);
  }
  // Newest first: a part dyed and then tucked under a hat has two records, and only the older
  // holds the first mesh.
  for (const Tinted& tinted : std::views::reverse(std::exchange(tinted_, {}))) {
    if (!tinted.part) continue;
    if (tinted.before)
      tinted.part->SetMesh(tinted.before);
    else
      tinted.part->SetOverrides({});
  }
}

// ---- people in the room

Color QueltOutfit::TintOf(const RoleDef& role, const TeamDef* team) {
  if (team && role.outfit.tint == RoleOutfit::TintTeam) return team->Colour();
  return role.outfit.tint.starts_with("#") ? UI::QueltTheme::TryHex(role.outfit.tint).value_or(role.Colour())
                                           : role.Colour();
}

void QueltOutfit::Boot() {
  Templates::Extend("PC/Player", [](Node& player) { player.Add<QueltOutfit>(); });
  const auto hear = [](RoomPlayer* player, const std::string&) { Refresh(player); };
  People::RoleChanged->Listen(Action<RoomPlayer*, const std::string&>(hear));
  People::TeamChanged->Listen(Action<RoomPlayer*, const std::string&>(hear));
  People::SetupChanged->Listen(Action<>(&QueltOutfit::RefreshAll));
  UI::QueltLoc::Changed().Listen(Action<>(&QueltOutfit::RefreshAll));
}

void QueltOutfit::Refresh(const RoomPlayer* player) {
  PlayerNetworkSetup* avatar = AvatarOf(player);
  auto* outfit = avatar ? avatar->node().Get<QueltOutfit>() : nullptr;
  if (outfit) outfit->stale_ = true;
}

void QueltOutfit::RefreshAll() {
  for (const auto& avatar : *PlayerNetworkSetup::Live) {
    auto* outfit = avatar ? avatar->node().Get<QueltOutfit>() : nullptr;
    if (outfit) outfit->stale_ = true;
  }
}

void QueltOutfit::Undressed(PlayerNetworkSetup& avatar, const std::function<void()>& act) {
  auto* outfit = avatar.node().Get<QueltOutfit>();
  // The act sees the bare model. Dress follows at once, without asking MayDressNow, so the person
  // does not wait undressed for a turn.
  if (outfit) outfit->worn_->TakeOff();
  act();
  if (outfit) outfit->Dress();
}

void QueltOutfit::OnCreate() {
  person_ = node().Get<PlayerNetworkSetup>();
  worn_ = Make<WornOutfit>();
}

void QueltOutfit::OnDestroy() { worn_ = nullptr; }

void QueltOutfit::OnLateFrame() {
  if (!person_) return;
  ::Label* plate = person_->PlayerName_Text.Get();
  // Puts the words back if something else has written to the plate; words_ is empty until the
  // first Say.
  if (plate && !words_.empty() && plate->text() != words_) plate->SetText(words_);
  if (!stale_ && model_ == person_->model()) return;
  // Asked last, since each call uses up one of the frame's turns.
  if (MayDressNow()) Dress();
}

void QueltOutfit::Dress() {
  stale_ = false;
  model_ = person_->model();
  const RoomPlayer* player = person_->owner();
  const RoleDef* role = People::RoleDefOf(player);
  const TeamDef* team = People::TeamDefOf(player);
  Say(role, team);
  if (role && model_)
    worn_->Wear(*role, team, *model_, person_->node().Below<Animator>());
  else
    worn_->TakeOff();
  if (person_->mine) worn_->GoWithOwnBody();
}

void QueltOutfit::Say(const RoleDef* role, const TeamDef* team) {
  ::Label* plate = person_->PlayerName_Text.Get();
  if (!plate) return;
  if (auto* facing = plate->node().Above<QueltTagFacing>(); facing && person_->mine)
    facing->SetHiddenForMe(!People::Setup().ownTag);
  const std::string name = person_->owner() ? QueltCreatorNet::NameOf(person_->owner()) : plate->text();
  if (!person_->owner()) return;
  words_ = role && role->outfit.tag == RoleOutfit::TagNameRole ? name + " · " + role->Name() : name;
  plate->SetText(words_);
  if (!dot_ && role) {
    dot_ = CreatorUI::Dot(*plate->node().parent(), role->Colour(), 12);
    dot_->node().name = "RoleBadge";
    // The dot takes the plate's index, which puts it right before the name.
    dot_->node().SetIndex(plate->node().index());
    dot_->pointerTarget = false;
  }
  if (!dot_) return;
  dot_->node().SetActive(role != nullptr);
  if (role) dot_->SetColor(team ? team->Colour() : role->Colour());
}

}  // namespace Quelt::Creator
