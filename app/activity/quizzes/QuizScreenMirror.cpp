/*
 * Puts the quiz card on the largest flat mesh part of the node that was used last, or hangs the
 * headset's screen there. Begin picks the face. A headset goes on to DockHeadset; elsewhere a
 * single kept component gets a world canvas and a copy of the card from Attach. In each late frame
 * Follow carries changed values from card to copy, and Copy makes a new one when the two trees no
 * longer match. End takes down both kinds, also when no near face is found.
 */
#include "app/activity/quizzes/QuizScreenMirror.h"

#include "app/blocks/world/triggers/WorldPointerListener.h"
#include "app/interface/kit/QueltMotion.h"
#include "app/interface/screen/DeviceManager.h"
#include "app/people/headset/QueltVirtualScreen.h"
#include "app/people/players/PlayerNetworkSetup.h"
#include "app/people/pointing/QueltViewer.h"
#include "engine/interface/canvas/Group.h"
#include "engine/interface/graphics/Image.h"
#include "engine/interface/graphics/Label.h"
#include "engine/interface/graphics/Masks.h"
#include "engine/render/Mesh.h"
#include "engine/render/Renderer.h"
#include "engine/scene/Scene.h"

namespace Quelt::Creator {

namespace {

// A part is flat when its thinnest side is at most 2% of the longest: a face 1.6 m wide may be
// 0.032 m thick. Its other two sides must each reach 0.08 m.
constexpr float Flat = 0.02f, LeastSide = 0.08f;  // a share of its longer side, and metres
constexpr float Filled = 0.94f, InFront = 0.004f, DockInFront = 0.006f;
constexpr float ReadableCard = 0.93f, LargestCard = 1.7f;  // a share of the screen, and times its own size

// Only the visible parts of a card are copied: all else would only do something.
bool Draws(Component& component) {
  return As<Box>(component) || As<Visual>(component) || As<Group>(component) || As<ClipBox>(component) ||
         As<ShapeMask>(component);
}

void Strip(Node& node) {
  // The list is copied first, since destroying components changes the node's own one. It runs
  // backwards, so that what was added later goes before what it may build on.
  const std::vector<Own<Component>> all(node.components().begin(), node.components().end());
  for (size_t i = all.size(); i-- > 0;) {
    if (!Draws(*all[i])) DestroyNow(*all[i]);
  }
  if (auto* graphic = node.Get<Graphic>()) graphic->pointerTarget = false;
  for (Node* child : std::vector(node.children().begin(), node.children().end())) Strip(*child);
}

// A screen is often a part of a larger mesh.
Bounds BoundsOf(const Mesh& mesh, const Mesh::Part& part) {
  // The part is a range of indices, not of positions, so each corner is looked up through them.
  // The bounds are in the mesh's own space; FaceOf applies the scale.
  Bounds bounds;
  for (int i = part.first; i < part.first + part.count; ++i)
    bounds.Add(mesh.positions[mesh.indices[static_cast<size_t>(i)]]);
  return bounds;
}

// Enlarges the card while the headset's screen hangs on a face, and keeps it in the middle there, not under the upper
// edge: its size changes from question to question.
class QuizCardGrow final : public Component {
 public:
  Ref<Box> card;
  Vector2 place;  // where it stood, and will again
  void OnLateFrame() override {
    if (!card) return;
    const Vector2 size = card->size(), screen = card->node().parent()->Get<Box>()->size();
    if (std::min(size.x, size.y) <= 1) return;  // it isn't laid out yet
    // On a screen of 1000 by 600, a card of 500 by 400 gets min(1.86, 1.395, 1.7) = 1.395. It is
    // then 558 high, which leaves 42, so it moves down by 21.
    const float scale = std::min({ReadableCard * screen.x / size.x, ReadableCard * screen.y / size.y, LargestCard});
    if (std::abs(card->node().localScale().x - scale) > 1e-5f) card->node().SetLocalScale(One * scale);
    const float room = screen.y - size.y * scale;
    card->SetAnchoredPosition({0, -std::max(room, 0.0f) / 2});
  }
  // Undock destroys the dock node and this with it, which gives the card its own size and place
  // back.
  void OnDestroy() override {
    if (!card) return;
    card->node().SetLocalScale(One);
    card->SetAnchoredPosition(place);
  }
};

void Turn(Node& node, const QuizScreenMirror::Face& face, float distance) {
  node.SetPosition(face.centre + face.normal * distance);
  node.SetRotation(Quaternion::Looking(-face.normal, face.up));
}

}  // namespace

// ---- finding a face

std::optional<QuizScreenMirror::Face> QuizScreenMirror::FaceOf(const Node& node, const Bounds& bounds) {
  const Vector3 scale = node.worldScale(), span = bounds.size();
  // Absolute values, since a mirrored node has a negative scale and would otherwise seem to have
  // the thinnest side there.
  const std::array<float, 3> size{std::abs(scale.x * span.x), std::abs(scale.y * span.y), std::abs(scale.z * span.z)};
  const auto thin = static_cast<size_t>(std::ranges::min_element(size) - size.begin());
  const size_t a = (thin + 1) % 3, b = (thin + 2) % 3;
  if (size[thin] > Flat * std::max(size[a], size[b]) || std::min(size[a], size[b]) < LeastSide) return {};
  constexpr std::array<Vector3, 3> Axes{Right, Up, Forward};
  const auto axis = [&](size_t which) { return (node.rotation() * Axes[which]).Unit(); };
  // Of the two long axes, the steeper one in the world becomes up, so a node that was modelled on
  // its side still gets an upright card. On a tie it is the first.
  const bool upright = std::abs(axis(b).y) > std::abs(axis(a).y);
  const size_t up = upright ? b : a, across = upright ? a : b;
  Face face{.centre = node.world().Point(bounds.center()),
            .normal = axis(thin),
            .up = axis(up),
            .width = size[across],
            .height = size[up]};
  if (face.up.y < 0) face.up = -face.up;
  const Node* eye = QueltViewer::Eye();
  // Points from the eye to the face. A normal that goes the same way looks away from the person
  // and is turned round; without an eye, the node's forward stands in.
  const Vector3 away = eye ? face.centre - eye->position() : node.forward();
  if (Dot(face.normal, away) > 0) face.normal = -face.normal;
  return face;
}

std::optional<QuizScreenMirror::Face> QuizScreenMirror::FindFace(const Node& thing) {
  std::optional<Face> best;
  for (const MeshRenderer* renderer : thing.AllBelow<MeshRenderer>(false)) {
    const Mesh* mesh = renderer->enabled() ? renderer->mesh().Get() : nullptr;
    if (!mesh) continue;
    for (const Mesh::Part& part : mesh->parts) {
      const std::optional<Face> face = FaceOf(renderer->node(), BoundsOf(*mesh, part));
      // Compared by area; of two equal faces the first stays.
      if (face && (!best || face->width * face->height > best->width * best->height)) best = face;
    }
  }
  return best;
}

// ---- beginning and ending

void QuizScreenMirror::Begin(Box& card) {
  const Node* used = WorldPointerListener::UsedRecently(UsedWithin);
  const std::optional<Face> face = used ? FindFace(*used) : std::nullopt;
  const PlayerNetworkSetup* player = PlayerNetworkSetup::Instance.Get();
  // Without a player the distance isn't checked. Ending here also removes a mirror from an earlier
  // card.
  if (!face || (player && Distance(face->centre, player->node().position()) > Near)) return End();
  if (DeviceManager::IsHeadset()) return DockHeadset(*face, card);
  if (!instance_) instance_ = Scenes::Kept().Add("QueltQuizScreenMirror").Add<QuizScreenMirror>();
  instance_->Attach(card, *face);
}

void QuizScreenMirror::End() {
  Undock();
  if (instance_) DestroyNow(instance_->node());
}

void QuizScreenMirror::DockHeadset(const Face& face, Box& card) {
  QueltVirtualScreen* screen = QueltVirtualScreen::Instance.Get();
  // A dock that something else has set is left alone; only our own is moved.
  if (!screen || (screen->HasDock() && !*dock_)) return;
  if (!*dock_) dock_ = Ref<Node>(Scenes::Kept().Add("QueltQuizDock"));
  Turn(**dock_, face, DockInFront);
  screen->Dock(dock_->Get(), face.width);
  QuizCardGrow& grow = (*dock_)->Need<QuizCardGrow>();
  // The place is noted only for a card that is new here. Docking the same card again would
  // otherwise note the centred place as its own.
  if (std::exchange(grow.card, card) != &card) grow.place = UI::QueltMotion::GoalOf(card);
}

void QuizScreenMirror::Undock() {
  if (!*dock_) return;
  // The screen lets go before the node on which it hangs is destroyed.
  if (QueltVirtualScreen* screen = QueltVirtualScreen::Instance.Get()) screen->Dock(nullptr, 0);
  DestroyNow(**dock_);
}

void QuizScreenMirror::Attach(Box& card, const Face& face) {
  card_ = card;
  // A face of 1.2 m by 0.7 m becomes 1200 by 700 units, and the scale of one thousandth below
  // brings it back to metres.
  face_ = Vector2{face.width, face.height} * PixelsPerMetre;
  // Built once; later cards and faces use the same canvas, glass and fit.
  if (!fit_) {
    node().Add<Canvas>([](Canvas& canvas) { canvas.SetKind(Canvas::Kind::World); });
    Image& glass = node().AddChild("Glass").Add<Image>();
    glass.SetColor({0.05f, 0.06f, 0.08f, 1});
    glass.pointerTarget = false;
    glass.box().Fill();
    fit_ = node().AddChild("Fit").Need<Box>();
  }
  node().Need<Box>().SetSize(face_);
  node().SetLocalScale(One / PixelsPerMetre);
  // The small gap keeps the canvas from flickering against the surface, which would lie at the
  // same depth.
  Turn(node(), face, InFront);
  Copy();
}

std::optional<Readable::Words> QuizScreenMirror::ToRead() const {
  if (!copy_) return std::nullopt;
  return Words{node().Need<Box>().Corners()};
}

// ---- keeping it like the card

void QuizScreenMirror::Copy() {
  if (copy_) DestroyNow(copy_->node());
  // The copy stays hidden until Strip has taken out what doesn't draw, and is switched on last.
  Node& copy = card_->node().CopyHidden(&fit_->node());
  Strip(copy);
  copy.name = "QuizCard";
  copy.SetLocalScale(One);
  copy_ = copy.Get<Box>();
  copy_->SetAnchors({0.5f, 0.5f}).SetPivot({0.5f, 0.5f}).SetAnchoredPosition({});
  copy.SetActive(true);
}

// Walks both trees in step, child by child. Strip removes components but no nodes, so the counts
// agree after a fresh copy. At the top, the active state and shape are left out, because Copy and
// OnLateFrame set them. Values are compared first, so that unchanged ones aren't set again. If it
// stops halfway, the caller replaces the whole copy.
bool QuizScreenMirror::Follow(const Node& from, Node& to, bool top) {
  if (from.children().size() != to.children().size()) return false;
  if (!top && from.active() != to.active()) to.SetActive(from.active());
  const Box* box = from.Get<Box>();
  Box* other = to.Get<Box>();
  if (!top && box && other && !(box->shape() == other->shape())) other->SetShape(box->shape());
  const auto* group = from.Get<Group>();
  if (auto* shown = to.Get<Group>(); group && shown && group->alpha() != shown->alpha())
    shown->SetAlpha(group->alpha());
  const auto* graphic = from.Get<Graphic>();
  if (auto* shown = to.Get<Graphic>(); graphic && shown) {
    if (graphic->enabled() != shown->enabled()) shown->SetEnabled(graphic->enabled());
    if (!(graphic->color() == shown->color())) shown->SetColor(graphic->color());
    if (!(graphic->tint() == shown->tint())) shown->SetTint(graphic->tint());
  }
  const auto* image = from.Get<Image>();
  if (auto* shown = to.Get<Image>(); image && shown && shown->sprite() != image->sprite())
    shown->SetSprite(image->sprite());
  const auto* label = from.Get<Label>();
  if (auto* shown = to.Get<Label>(); label && shown) {
    if (label->text() != shown->text()) shown->SetText(label->text());
    if (label->visibleCharacters() != shown->visibleCharacters())
      shown->SetVisibleCharacters(label->visibleCharacters());
  }
  for (size_t i = 0; i < from.children().size(); ++i) {
    if (!Follow(*from.children()[i], *to.children()[i], false)) return false;
  }
  return true;
}

void QuizScreenMirror::OnLateFrame() {
  if (!card_) return End();
  if (!copy_ || !Follow(card_->node(), copy_->node(), true)) Copy();
  // At least 1, because the face is divided by it below and a card that isn't laid out may have no
  // size.
  const Vector2 size{std::max(card_->width(), 1.0f), std::max(card_->height(), 1.0f)};
  copy_->SetSize(size);
  fit_->SetSize(size);
  // The tighter side decides: a card of 600 by 500 on 1200 by 700 gets 0.94 * min(2, 1.4) = 1.316.
  fit_->node().SetLocalScale(One * (Filled * std::min(face_.x / size.x, face_.y / size.y)));
}

}  // namespace Quelt::Creator
