/*
 * Builds a simple gloved hand from basic meshes and bends its fingers by the controller's state.
 * Create sets the side and then calls Build, which lays out palm, cuff and five fingers through
 * AddFinger. Each finger keeps its joints, their rest rotations and their bends, and names the
 * drive it obeys. OnFrame smooths the three drives in now_ and poses the joints from them.
 */
#include "app/home/lounge/QueltLoungeHands.h"

#include "engine/render/Renderer.h"
#include "engine/scene/Clock.h"

namespace {

constexpr float AtRest = 0.18f;  // the share of its bend that an open finger keeps

void AddPiece(Node& parent, std::string name, const Own<Mesh>& mesh, Vector3 place, Vector3 turn, Vector3 size,
              const Own<Material>& material) {
  Node& piece = parent.AddChild(std::move(name));
  piece.SetLocalPose(place, Quaternion::Euler(turn), size);
  piece.Add<MeshRenderer>([&](MeshRenderer& renderer) {
    renderer.SetMesh(mesh);
    renderer.SetMaterial(material);
    renderer.shadows = Shadows::Off;
  });
}

}  // namespace

QueltLoungeHands& QueltLoungeHands::Create(Node& controller, Hand side, const Own<Material>& glove,
                                           const Own<Material>& cuff) {
  Node& hand = controller.AddChild(side == Hand::Left ? "LoungeHandLeft" : "LoungeHandRight");
  auto& made = hand.Add<QueltLoungeHands>();
  // Has to be set before Build, which mirrors the hand by it.
  made.side_ = side;
  made.Build(glove, cuff);
  return made;
}

void QueltLoungeHands::Build(const Own<Material>& glove, const Own<Material>& cuff) {
  // Flips the sideways places, and the turns that depend on the side, so one set of numbers serves
  // both hands.
  const float s = side_ == Hand::Left ? -1 : 1;
  AddPiece(node(), "Palm", Mesh::Sphere(), {0.028f * s, 0, -0.035f}, {0, 0, 20 * s}, {0.036f, 0.085f, 0.1f}, glove);
  AddPiece(node(), "Cuff", Mesh::Cylinder(), {0.022f * s, -0.005f, -0.095f}, {90, 0, 0}, {0.062f, 0.016f, 0.062f},
           cuff);
  // The first finger obeys the trigger and the other three the grip, so pulling the trigger alone
  // bends just one of these four.
  const struct {
    float height, segment;
    Drive drive;
  } four[] = {{0.028f, 0.036f, Drive::Trigger},
              {0.009f, 0.04f, Drive::Grip},
              {-0.01f, 0.037f, Drive::Grip},
              {-0.028f, 0.03f, Drive::Grip}};
  for (const auto& one : four)
    AddFinger(glove, {0.035f * s, one.height, 0.012f}, one.segment, one.drive, {55, 80, 55}, {0, -8 * s, -12 * s});
  AddFinger(glove, {0.005f * s, 0.03f, -0.035f}, 0.032f, Drive::Thumb, {25, 45}, {-20, -38 * s, 0});
}

void QueltLoungeHands::AddFinger(const Own<Material>& glove, Vector3 knuckle, float segment, Drive drive,
                                 const std::vector<float>& bend, Vector3 lay) {
  Finger finger{{}, {}, bend, drive};
  Node* above = &node();
  // Each joint becomes the child of the one before, so a bend carries the rest of the finger
  // along. Knuckle and lay place only the first joint; later ones sit straight at the end of the
  // previous segment. Segments shrink by 0.82: 0.036, then about 0.0295, then about 0.0242.
  for (size_t joint = 0; joint < bend.size(); ++joint) {
    above = &above->AddChild("Joint" + std::to_string(joint));
    above->SetLocalPose(knuckle, Quaternion::Euler(lay), One);
    const float thick = 0.019f - 0.002f * static_cast<float>(joint);
    AddPiece(*above, "Bone", Mesh::Capsule(), {0, 0, segment / 2}, {90, 0, 0}, {thick, segment / 2 + thick / 2, thick},
             glove);
    finger.joints.push_back(*above);
    finger.rest.push_back(above->localRotation());
    knuckle = {0, 0, segment};
    lay = {};
    segment *= 0.82f;
  }
  fingers_.push_back(std::move(finger));
}

void QueltLoungeHands::OnFrame() {
  const Controller& pressed = Controller::Of(side_);
  // The share of the remaining way covered in this frame. Its exponential form makes the pace
  // independent of the frame rate: at 90 frames a second it is about 0.18, and two such frames get
  // as far as one of double length.
  const float share = 1 - std::exp(-18 * Clock::Delta());
  const auto follow = [&](Drive drive, float goal) {
    float& now = now_[static_cast<int>(drive)];
    return now += (goal - now) * share;
  };
  follow(Drive::Trigger, pressed.trigger);
  const float grip = follow(Drive::Grip, pressed.grip);
  // Without a button pressed the thumb goes along with the grip to 0.6 of its way. It uses the
  // smoothed grip, which is why that drive is followed first.
  follow(Drive::Thumb, pressed.primary || pressed.secondary ? 1.0f : 0.6f * grip);
  for (const Finger& finger : fingers_) {
    // An open finger keeps 0.18 of its bend: a joint of 80 degrees goes from 14.4 to 80. The bend
    // is applied to the stored rest rotation, not to the current one, so it does not add up over
    // the frames.
    const float closed = AtRest + (1 - AtRest) * now_[static_cast<int>(finger.drive)];
    for (size_t i = 0; i < finger.joints.size(); ++i)
      finger.joints[i]->SetLocalRotation(finger.rest[i] * Quaternion::Around(Right, closed * finger.bend[i]));
  }
}
