/*
 * Shows a gate, moves it and decides what people bump into. Build puts the parts back, draws what
 * the kind needs, takes the rest poses and fits the blocker. After that Open poses or fades a door
 * by a share from 0 to 1, Turn moves a turnstile's arms, and Bar switches the colliders. Motion is
 * worked out from the rest poses in rest_ and leaves_, not from the last frame, so these may only
 * be taken while nothing is moved or hidden. PutBack ends any motion or fade.
 */
#include "app/activity/gates/GateLook.h"

#include "app/activity/gates/QueltGate.h"
#include "app/files/models/QueltPartMerge.h"
#include "app/interface/kit/EditMarks.h"
#include "app/interface/kit/QueltParts.h"
#include "app/making/editing/QueltEditPresenter.h"
#include "app/making/panels/CreatorMarkers.h"
#include "app/making/panels/FadesNear.h"
#include "app/people/avatars/QueltBlobShadow.h"
#include "app/space/looks/DrawnCopy.h"
#include "app/space/models/MovingPart.h"
#include "app/space/nodes/QueltTraitsExempt.h"
#include "base/AlongGround.h"
#include "base/PerRun.h"
#include "engine/models/Model.h"

namespace Quelt::Creator {

namespace {

constexpr Color Dark{0.22f, 0.26f, 0.31f, 1}, Steel{0.8f, 0.83f, 0.87f, 1};
constexpr float SlidesBy = 0.95f, SwingsBy = 90, ArmsTurn = 240;  // of its size; degrees; degrees a second

// Marks always shine. What stands in the room takes its light.
Node& Solid(Node& parent, const Own<Mesh>& shape, Vector3 at, Quaternion turn, Vector3 size, Color colour) {
  // One material serves all solid parts and is made at the first use.
  static PerRun<Own<Material>> matte;
  if (!*matte) *matte = Material::Of("Standard/Lit");
  Node& part = CreatorMarkers::Part(parent, shape, at, turn, size, colour);
  part.Get<Renderer>()->SetMaterial(*matte);
  return part;
}

// Around the foot of a post, which throws no shadow and would seem to float.
void Shade(Node& parent, Vector3 foot, float width) {
  // Raised by 8 mm so that it doesn't lie in one plane with the ground.
  Node& spot = CreatorMarkers::Part(parent, Mesh::Quad(), foot + Up * 0.008f, Quaternion::Looking(-Up, Forward),
                                    {width, width, 1}, Dark);
  QueltBlobShadow::Paint(*spot.Get<Renderer>());
}

// The longer of the two horizontal sides counts as the door's width.
bool Wider(const Bounds& box) { return box.size().x >= box.size().z; }

}  // namespace

GateLook::~GateLook() {
  // The gate may outlive its look, so its own parts go back to their places first. Passing
  // `editing` to Bar then lets go of the colliders in passable_.
  PutBack();
  Bar(false, true);
  if (drawing_) Destroy(*drawing_);
  if (blocker_) Destroy(blocker_->node());
}

void GateLook::Build(bool editing) {
  // Must come before TakeRest, which would otherwise take the pose of a half open door for the
  // closed one.
  PutBack();
  passable_.clear();
  if (drawing_) Destroy(*drawing_);
  // Its renderers hung below the drawing that has just been destroyed.
  band_.clear();
  drawing_ = gate_.node().AddChild("GateDrawing");
  drawing_->Add<QueltTraitsExempt>();
  drawing_->Add<EditExcludeFromBounds>();
  const GateBlock& block = gate_.block();
  if (!gate_.HasOwnLook()) {  // nobody bumps into the words that only mark its place
    for (Collider* one : gate_.node().AllBelow<Collider>()) {
      if (one != blocker_.Get() && RuntimeMadeObject::Holds(gate_.node(), *one)) one->SetEnabled(editing);
    }
  }
  if (!gate_.HasOwnLook() || block.kind == GateBlock::Turnstile) Draw(editing);
  // Sets body_, from which the blocker's box and the label's height are taken below. It needs the
  // new drawing_ in place to leave it out.
  TakeRest();
  // The blocker is kept from one build to the next and starts switched off; Bar turns it on.
  if (!blocker_) {
    Node& node = gate_.node().AddChild("GateBlocker");
    node.Add<QueltTraitsExempt>();
    node.Add<EditExcludeFromBounds>();
    blocker_ = node.Add<Collider>();
    blocker_->SetEnabled(false);
  }
  blocker_->SetBox(body_.center(), body_.size());
  label_ = nullptr;
  if (!editing) return;
  const float top = gate_.HasOwnLook() ? body_.max.y : block.kind == GateBlock::Turnstile ? 1.2f : block.Height();
  label_ = CreatorMarkers::Name(*drawing_, gate_.Name(), {0, top + 0.35f, 0}, 1.8f);
}

void GateLook::Say(const std::string& words) {
  if (label_) static_cast<ElementText&>(*label_).SetText(words);
}

// ---- the drawn kinds

void GateLook::Draw(bool editing) {
  const GateBlock& block = gate_.block();
  if (block.kind == GateBlock::Barrier) DrawBarrier();
  if (block.kind == GateBlock::Wall && editing) DrawWall();
  if (block.kind == GateBlock::Turnstile) DrawTurnstile();
}

void GateLook::DrawBarrier() {
  const float wide = gate_.block().Width(), high = gate_.block().Height();
  for (const float side : {-0.5f, 0.5f}) {
    Solid(*drawing_, Mesh::Box(), {wide * side, high / 2, 0}, {}, {0.1f, high, 0.1f}, Dark);
    Shade(*drawing_, {wide * side, 0, 0}, 0.4f);
  }
  // Remembers each part with its full colour, since Open works out the fading from that.
  const auto band = [&](float at, Vector3 size, Color colour) {
    Node& part = CreatorMarkers::Part(*drawing_, Mesh::Box(), {0, at, 0}, {}, size, colour);
    band_.emplace_back(part.Get<Renderer>(), colour);
  };
  // The posts are 0.1 wide and centred on the ends, which leaves wide - 0.1 between them. At a
  // height of 1.2 the rails lie at 1.08 and 0.6.
  for (const float at : {0.9f * high, high / 2}) band(at, {wide - 0.1f, 0.07f, 0.05f}, QueltGate::Yellow);
  band(high / 2, {wide - 0.1f, 0.9f * high, 0.01f}, QueltGate::Yellow.WithAlpha(0.18f));
}

void GateLook::DrawWall() {
  const float half = gate_.block().Width() / 2, high = gate_.block().Height();
  Node& wall = drawing_->AddChild("Wall");
  // The wall stays until the frame ends, also where the gate is gone.
  wall.Add<FadesNear>().away = [gate = Ref<QueltGate>(gate_), here = Ref<Node>(wall), half, high](Vector3 eye) {
    if (!gate || QueltEditPresenter::IsSelected(gate->node())) return FadesNear::Whole;
    // The distance from the eye to the nearest point of the wall, in the wall's own space. With
    // half 1 and high 1.2, an eye at (3, 1.6, 0) is nearest to (1, 1.2, 0), about 2.08 away.
    const Vector3 seen = here->world().Inverse().Point(eye);
    return Distance(seen, {std::clamp(seen.x, -half, half), std::clamp(seen.y, 0.0f, high), 0});
  };
  CreatorMarkers::Part(wall, Mesh::Box(), {0, high / 2, 0}, {}, {2 * half, high, 0.02f},
                       QueltGate::Yellow.WithAlpha(0.14f));
  LineRenderer& edge = CreatorMarkers::Line(wall, QueltGate::Yellow.WithAlpha(0.8f), 0.03f);
  edge.SetLook({.startWidth = 0.03f, .endWidth = 0.03f, .closed = true, .inWorld = false});
  edge.SetPoints({{-half, 0, 0}, {half, 0, 0}, {half, high, 0}, {-half, high, 0}});
}

void GateLook::DrawTurnstile() {
  const GateBlock& block = gate_.block();
  Solid(*drawing_, Mesh::Cylinder(), {0, 0.45f, 0}, {}, {0.14f, 0.45f, 0.14f}, Dark);
  Shade(*drawing_, {}, 0.5f);
  Solid(*drawing_, Mesh::Cylinder(), {0, 0.93f, 0}, {}, {0.3f, 0.04f, 0.3f}, QueltGate::Yellow);
  arms_ = drawing_->AddChild("Arms");
  arms_->SetLocalPosition({0, 0.85f, 0});
  // A rebuild in the middle of a turn goes on from the angle reached.
  arms_->SetLocalRotation(Quaternion::Around(Up, armsAt_));
  const float length = std::max(block.Width() / 2, 0.3f);
  for (int i = 0; i < 3; ++i) {
    const Quaternion turn = Quaternion::Around(Up, 120 * static_cast<float>(i));
    // Each arm is centred half its length away from the post, so its inner end meets the axis.
    Solid(*arms_, Mesh::Box(), turn * Right * (length / 2), turn, {length, 0.05f, 0.05f}, Steel);
  }
  const Color pale = QueltGate::Yellow.WithAlpha(0.7f);
  for (const float way : {1.0f, -1.0f}) {
    if (way < 0 && block.turnstile.direction != TurnstileRules::BothWays) break;
    Node& arrow = drawing_->AddChild("Arrow");
    arrow.SetLocalPose({0.35f * way, 0.02f, 0.55f * way}, Quaternion::Around(Up, way > 0 ? 0.0f : 180.0f), One);
    CreatorMarkers::Part(arrow, Mesh::Box(), {}, {}, {0.06f, 0.01f, 0.4f}, pale);
    for (const float side : {-1.0f, 1.0f})
      CreatorMarkers::Part(arrow, Mesh::Box(), {0.07f * side, 0, 0.13f}, Quaternion::Around(Up, -45 * side),
                           {0.05f, 0.01f, 0.2f}, pale);
  }
}

void GateLook::Turn(float seconds, int passes) {
  // The first count is only taken over, so passes from before don't turn the arms. If 7 is
  // followed by 9, they turn by 240 degrees, which takes a second; a lower count turns nothing.
  if (turned_ < 0) turned_ = passes;
  armsTo_ += 120 * static_cast<float>(std::max(passes - std::exchange(turned_, passes), 0));
  // Comparing floats exactly works here because std::min below lands on armsTo_ itself.
  if (armsAt_ == armsTo_) return;
  armsAt_ = std::min(armsAt_ + ArmsTurn * seconds, armsTo_);
  if (arms_) arms_->SetLocalRotation(Quaternion::Around(Up, armsAt_));
}

// ---- a door

Bounds GateLook::LocalBounds() const {
  Bounds box;
  const Matrix4 into = gate_.node().world().Inverse();
  for (const Renderer* shown : gate_.node().AllBelow<Renderer>(false)) {
    // Leaves out the drawing and the blocker, which Build has marked, as well as words: they would
    // make the door seem bigger.
    if (!shown->mesh() || shown->node().Above<EditExcludeFromBounds>() || shown->node().Above<ElementText>()) continue;
    if (!shown->mesh()->bounds.Empty()) box.Add(shown->mesh()->bounds.Transformed(into * shown->node().world()));
  }
  // While there is no mesh to measure, a door 1 m wide, 2 m high and 0.2 m deep is assumed.
  return box.Empty() ? Bounds{{-0.5f, 0, -0.1f}, {0.5f, 2, 0.1f}} : box;
}

void GateLook::TakeRest() {
  const GateBlock& block = gate_.block();
  rest_.clear();
  leaves_.clear();
  // These get a box of fixed depth and no rest poses, as Open doesn't move them.
  if (!gate_.HasOwnLook() || block.kind == GateBlock::Turnstile) {
    const bool turnstile = block.kind == GateBlock::Turnstile;
    const float half = block.Width() / 2, high = turnstile ? 1.1f : block.Height(), deep = turnstile ? 0.175f : 0.125f;
    body_ = {{-half, 0, -deep}, {half, high, deep}};
    return;
  }
  body_ = LocalBounds();
  // Thin doors are thickened around their middle so that the blocker has some depth: 1 by 2 by
  // 0.04 becomes 1 by 2 by 0.2.
  const Vector3 middle = body_.center(), half = Max(body_.size(), {0.2f, 0.5f, 0.2f}) * 0.5f;
  body_ = {middle - half, middle + half};
  for (Node* child : gate_.node().children()) {
    if (child == drawing_.Get() || (blocker_ && child == &blocker_->node()) || child->Get<QueltTraitsExempt>())
      continue;
    // Direct children are enough, because whatever hangs below them moves along.
    rest_.push_back({Ref<Node>(child), child->localPosition(), child->localRotation()});
    TakeLeaves(*child);
  }
}

void GateLook::TakeLeaves(Node& node) {
  // Another made object below the gate keeps its parts to itself; they aren't leaves of this door.
  if (node.Get<RuntimeMadeObject>()) return;
  const MovingPart* moves = MovingPart::Named(node.name);
  if (moves && !moves->springs) leaves_.push_back({node, node.localPosition(), node.localRotation(), moves});
  for (Node* child : node.children()) TakeLeaves(*child);
}

void GateLook::PutBack() {
  // Poses are restored only after a motion. Otherwise a part that was moved by editing since the
  // last TakeRest would jump back.
  if (std::exchange(moved_, false)) {
    for (const auto* parts : {&rest_, &leaves_}) {
      for (const Part& part : *parts) {
        if (part.node) part.node->SetLocalPose(part.position, part.rotation, part.node->localScale());
      }
    }
  }
  // An empty hidden_ also tells Open and Fade that no fade is under way.
  hidden_.clear();
  gone_.reset();
  if (fading_) Destroy(*fading_);
  fading_ = nullptr;
}

void GateLook::Open(float share) {
  for (const auto& [part, colour] : band_) {
    if (!part) continue;
    part->SetEnabled(share < 0.99f);
    // The pane's alpha of 0.18 is 0.09 at half open.
    CreatorMarkers::Tint(*part, colour.WithAlpha(colour.a * (1 - share)));
  }
  const GateBlock& block = gate_.block();
  if (block.kind != GateBlock::Door || !gate_.HasOwnLook()) return;
  if (share <= 0.0001f) {
    PutBack();
    return TakeRest();  // what it shows may have come since
  }
  // Only at the start of an opening: later on, the parts are already away from their rest poses.
  if (!moved_ && hidden_.empty()) TakeRest();
  // Starts and ends gently: a share of 0.25 gives about 0.16, and 0.5 stays 0.5.
  const float eased = SmoothStep(0, 1, share);
  // With no children to move, fading is the only way to open.
  if (block.opens.by == GateOpens::Fade || rest_.empty()) return Fade(eased);
  moved_ = true;
  const bool wide = Wider(body_), left = block.opens.hinge != GateOpens::HingeRight;
  const Vector3 size = body_.size(), middle = body_.center(), along = wide ? Right : Forward;
  const float length = wide ? size.x : size.z;
  Vector3 slide;
  Quaternion turn;
  // At the full share a door 2 m high rises by 1.9 m.
  if (block.opens.by == GateOpens::SlideUp) slide = Up * (size.y * SlidesBy * eased);
  if (block.opens.by == GateOpens::SlideLeft) slide = along * (-length * SlidesBy * eased);
  if (block.opens.by == GateOpens::SlideRight) slide = along * (length * SlidesBy * eased);
  const bool in = block.opens.by == GateOpens::SwingIn, out = block.opens.by == GateOpens::SwingOut;
  // If the model has leaves of its own, only they swing, and the rest of it, such as a frame,
  // stays where it is.
  if ((in || out) && !leaves_.empty()) {
    for (const Part& part : leaves_) {
      if (part.node) part.leaf->Place(*part.node, part.position, part.rotation, out ? -eased : eased);
    }
    return;
  }
  // Changing either the way or the hinge reverses the turn; changing both leaves it as it was.
  if (in || out) turn = Quaternion::Around(Up, SwingsBy * eased * (in == left ? 1.0f : -1.0f));
  // The hinge is at one end of the width: for a door 1 m wide around x = 0 with its hinge on the
  // left, at x = -0.5.
  const Vector3 hinge = AlongGround(middle) + along * (length / 2 * (left ? -1.0f : 1.0f));
  for (const Part& part : rest_) {
    if (!part.node) continue;
    part.node->SetLocalPose(hinge + turn * (part.position - hinge) + slide, turn * part.rotation,
                            part.node->localScale());
  }
}

// Fades a copy of the door. Its own materials may change meanwhile, so they are left alone.
void GateLook::Fade(float share) {
  // Gathered once per fade, and kept until PutBack, so the originals stay hidden while the copy is
  // shown.
  if (hidden_.empty()) {
    for (Renderer* shown : UI::QueltParts::Renderers(&gate_.node())) {
      if (!shown->node().Above<QueltTraitsExempt>() && !shown->node().Above<ElementText>())
        hidden_.emplace_back(*shown);
    }
    // Many small parts are drawn as one merged mesh, which hangs elsewhere: hide that one, too.
    for (auto* merged : gate_.node().AllBelow<QUELT::GlbTools::QueltPartMerge>()) hidden_.emplace_back(*merged);
  }
  if (share >= 1) {
    // Fully open, the copy isn't needed. On the way back gone_ is dropped and a new copy is made.
    if (fading_) Destroy(*fading_);
    fading_ = nullptr;
    if (!gone_) gone_.emplace(gate_.node(), Presence::Unseen);
    return;
  }
  gone_.reset();
  if (!fading_) {
    fading_ = drawing_->AddChild("Fading");
    const Vector3 size = gate_.node().worldScale();
    // Undoes the gate's scale, since the copy brings sizes in metres: a scale of 2 becomes 0.5. A
    // scale of 0 gives 1 to avoid dividing by zero.
    const auto metres = [](float scale) { return scale == 0 ? 1 : 1 / scale; };  // as copies are
    fading_->SetLocalScale({metres(size.x), metres(size.y), metres(size.z)});
    DrawnCopy::Of(gate_.node(), true).AddTo(*fading_);
    for (Renderer* part : fading_->AllBelow<Renderer>()) {
      for (Own<Material>& material : part->materials) {
        // Other shaders keep their material; a part that has one can't fade and is switched off
        // halfway instead.
        if (!material || &material->shader() != &Shader::Lit()) continue;
        material = material->Copy();
        Model::MakeTranslucent(*material);
      }
    }
  }
  for (Renderer* part : fading_->AllBelow<Renderer>()) {
    bool clear = true;
    for (int i = 0; const Own<Material>& material : part->materials) {
      const Shader::Property* main = material ? material->shader().MainColor() : nullptr;
      clear &= main && &material->shader() == &Shader::Lit();
      if (main) {
        const Overrides* worn = part->OverridesOf(i);
        Overrides values = worn ? *worn : Overrides();
        const Vector4* painted = values.Get(main->id);
        const Color full = painted ? Color{painted->x, painted->y, painted->z} : material->color();
        // The alpha comes from the material and not from the overrides, which earlier frames have
        // already lowered; otherwise it would shrink faster with each frame. A painted colour
        // keeps its red, green and blue.
        values.Set(main->id, full.WithAlpha(material->color().a * (1 - share)));
        part->SetOverrides(values, i);
      }
      ++i;
    }
    part->SetEnabled(clear || share < 0.5f);
  }
}

// ---- what people bump into

void GateLook::Bar(bool bars, bool editing) {
  if (blocker_ && blocker_->enabled() != bars) blocker_->SetEnabled(bars);
  // While editing, the door's own colliders stay on even if it is open.
  const bool lets = !bars && !editing && gate_.HasOwnLook();
  if (!lets) return passable_.clear();
  // Colliders that no longer exist drop out. Once none is left, the search below runs again and
  // finds those of a model that came later.
  std::erase_if(passable_, [](const Off& one) { return !one; });
  if (!passable_.empty()) return;
  for (Collider* one : gate_.node().AllBelow<Collider>()) {
    // Triggers stop nobody, so they are left on.
    if (one != blocker_.Get() && !one->trigger() && RuntimeMadeObject::Holds(gate_.node(), *one))
      passable_.emplace_back(*one);
  }
}

}  // namespace Quelt::Creator
