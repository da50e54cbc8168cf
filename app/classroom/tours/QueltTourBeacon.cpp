/*
 * Marks a spot on the ground with a glowing ring and column, and leads somebody there with an
 * arrow. Showing it switches the node on and fades it in; bursting or hiding fades it out, and the
 * end of that fade switches the node off. The arrow and the place reported as feet depend on one
 * flag, which is set only while somebody is still to come. A single fade value drives both
 * materials and goes to the arrow as well.
 */
#include "app/classroom/tours/QueltTourBeacon.h"

#include "app/classroom/tours/QueltCoach.h"
#include "app/people/moving/InTheWay.h"
#include "app/people/players/MyFeet.h"
#include "app/people/pointing/QueltInteractable.h"
#include "base/AlongGround.h"
#include "engine/render/Mesh.h"
#include "engine/render/Renderer.h"

namespace Quelt::Tutorial {

namespace {

// An open tube that gets a little narrower.
Own<Mesh> Column() {
  constexpr int Sides = 40;
  constexpr float Wide = 0.62f, High = 3.2f, Taper = 0.82f;  // metres
  auto mesh = Make<Mesh>("TourColumn");
  std::vector<Vector2> places;
  std::vector<uint32_t> faces;
  // One round more than there are sides: the last pair of points lies on the first, but has 4
  // instead of 0 as its texture coordinate, so the picture runs on to the seam instead of back.
  for (int i = 0; i <= Sides; ++i) {
    const float share = static_cast<float>(i) / Sides, angle = 2 * Pi * share;
    const Vector3 out{std::cos(angle) * Wide, 0, std::sin(angle) * Wide};
    mesh->positions.insert(mesh->positions.end(), {out, out * Taper + Up * High});
    places.insert(places.end(), {{share * 4, 0}, {share * 4, 1}});
    const auto at = static_cast<uint32_t>(2 * i);
    // A side joins its own pair to the next one. At i = 40 there is none: at + 2 would be 82, and
    // the last point is 81.
    if (i < Sides) faces.insert(faces.end(), {at, at + 1, at + 2, at + 1, at + 3, at + 2});
  }
  mesh->uv[0] = places;
  mesh->SetTriangles(std::move(faces));
  mesh->ComputeNormals();
  mesh->Changed();
  return mesh;
}

Own<Material> Glow(Color color, float intensity, float mode, float speed) {
  Own<Material> glow = Material::Of("QUELT/Tutorial/TutorialGlow");
  glow->SetColor(color);
  glow->Set("_Intensity", intensity);
  glow->Set("_Mode", mode);
  glow->Set("_Speed", speed);
  return glow;
}

}  // namespace

QueltTourBeacon& QueltTourBeacon::Create(Node& parent) {
  Node& node = parent.AddChild("TourBeacon");
  auto& beacon = node.Add<QueltTourBeacon>();
  node.SetActive(false);
  return beacon;
}

void QueltTourBeacon::OnCreate() {
  constexpr float AboveGround = 0.04f;  // metres
  ringMat_ = Glow({0.13f, 0.83f, 0.93f, 1}, 1.1f, 0, 1.2f);
  columnMat_ = Glow({0.13f, 0.83f, 0.93f, 0.55f}, 0.7f, 1, 1);
  Node& ring = node().AddChild("Ring");
  ring.SetLocalPosition(Up * AboveGround);
  ring_ = ring;
  Node& flat = Part("Light", Mesh::Quad(), ringMat_);
  flat.SetParent(&ring, Keep::Local);
  // The quad hangs below the ring's node, so that the ring can grow by itself while the column
  // keeps its size.
  flat.SetLocalPose({}, Quaternion::Around(Right, 90), One * (2 * RingRadius));
  Part("Column", Column(), columnMat_);
  // What it stands on, such as a lookout, doesn't fade away before who is to go there.
  InTheWay::FeetAsked->Listen(this, [this](std::vector<Vector3>& feet) {
    if (leads_) feet.push_back(node().position());
  });
}

// As where a guide leads: chairs beside it are not offered first.
void QueltTourBeacon::SetGoal(Node* thing) {
  auto& wanted = *QueltInteractable::Wanted;
  // This comes before goal_ changes, as it is the old goal that must go. What others have put into
  // the shared list stays, except for references to nodes that are gone.
  std::erase_if(wanted, [this](const Ref<Node>& one) { return !one || one == goal_; });
  goal_ = Ref<Node>(thing);
  if (thing) wanted.emplace_back(*thing);
}

void QueltTourBeacon::OnDisable() {
  arrow_->reset();
  SetGoal(nullptr);
}

void QueltTourBeacon::OnLateFrame() {
  constexpr float There = 1.5f;  // metres
  const Vector3 place = node().position();
  // Without feet the distance is 0, which counts as there, so no arrow is shown.
  const float away = FlatDistance(MyFeet().value_or(place), place);
  if (!leads_ || away < There) return arrow_->reset();
  if (!*arrow_) *arrow_ = std::make_unique<Creator::GuideArrow>(QueltCoach::Accent(UI::ColorRole::Accent));
  (*arrow_)->Point({place, nullptr, away}, *shown_);
}

Node& QueltTourBeacon::Part(const char* name, const Own<Mesh>& mesh, const Own<Material>& material) {
  Node& part = node().AddChild(name);
  part.Add<MeshRenderer>([&](MeshRenderer& made) {
    made.SetMesh(mesh);
    made.SetMaterial(material);
    made.shadows = Shadows::Off;
    made.receivesShadows = false;
  });
  return part;
}

void QueltTourBeacon::ShowAt(Vector3 ground, float radius, Node* thing) {
  leads_ = true;
  SetGoal(thing);
  node().SetActive(true);
  node().SetLocalPose(ground, {}, One * (radius / RingRadius));
  // The fade starts from the value shown now, so it needs this 0 to begin unseen. FadeTo also
  // stops a fade-out still under way, whose end would switch the node off again.
  SetFade(0);
  FadeTo(1, 0.5f, false);
  Tween::StopAll(*ring_);
  ring_->SetLocalScale(One * 0.6f);
  Tween::ScaleTo(*ring_, 1, 0.6f).SetEase(Ease::OutBack).InRealTime();
}

void QueltTourBeacon::Burst() {
  leads_ = false;
  SetGoal(nullptr);
  if (!node().active()) return;
  Tween::StopAll(*ring_);
  Tween::ScaleTo(*ring_, 2.2f, 0.7f).SetEase(Ease::OutCubic).InRealTime();
  FadeTo(0, 0.7f, true);
}

void QueltTourBeacon::Hide() {
  leads_ = false;
  SetGoal(nullptr);
  if (node().active()) FadeTo(0, 0.35f, true);
}

void QueltTourBeacon::FadeTo(float value, float seconds, bool thenHide) {
  if (fade_) fade_->Stop();
  // It starts from what is shown at the moment, so a fade that is broken off goes on without a
  // jump.
  fade_ = Tween::Change(*this, *shown_, value, seconds, [this](float now) { SetFade(now); }).InRealTime();
  if (thenHide) fade_->OnDone({this, [this] { node().SetActive(false); }});
}

void QueltTourBeacon::SetFade(float value) {
  *shown_ = value;
  ringMat_->Set("_Fade", value);
  columnMat_->Set("_Fade", value);
}

}  // namespace Quelt::Tutorial
