/*
 * Gives a text plate a solid board with round corners, and a post down to the ground where the
 * sign stands free. Behind finds or makes the board under the words' node, Fit gives it shape and
 * colour, and OnLateFrame probes the surroundings from time to time to decide on the post. The
 * board's node undoes the world scale of the words, so what hangs below it is measured in metres.
 * While enabled, the board also keeps BothSides switched on for the words.
 */
#include "app/space/looks/SignBoard.h"

#include "app/interface/kit/EditMarks.h"
#include "app/space/nodes/QueltTraitsExempt.h"
#include "base/PerRun.h"
#include "engine/interface/graphics/BothSides.h"
#include "engine/physics/Body.h"
#include "engine/physics/Collider.h"
#include "engine/physics/Physics.h"
#include "engine/scene/Clock.h"

namespace {

constexpr float Thick = SignBoard::Thick, PostWide = 0.045f;  // metres
constexpr Color Wood{0.7f, 0.53f, 0.36f, 1};

// A plate with round corners, whose front is at z = 0.
Own<Mesh> BoardMesh(const SignBoard::Shape& shape) {
  constexpr int Steps = 4;  // for a quarter of a circle
  std::vector<Vector2> outline;
  // Middles of the corner circles lie one radius inside: 1 by 0.4 m with radius 0.1 gives 0.4 and
  // 0.1. The radius may not exceed half the shorter side, or the outline would cross itself.
  const Vector2 inner = shape.size * 0.5f - Vector2{shape.radius, shape.radius};
  for (int corner = 0; corner < 4; ++corner) {
    const Vector2 middle{corner == 0 || corner == 3 ? inner.x : -inner.x, corner < 2 ? inner.y : -inner.y};
    for (int step = 0; step <= Steps; ++step) {
      const float turn = Pi / 2 * (static_cast<float>(corner) + static_cast<float>(step) / Steps);
      outline.push_back(middle + Vector2{std::cos(turn), std::sin(turn)} * shape.radius);
    }
  }
  const auto mesh = Make<Mesh>("SignBoard");
  std::vector<uint32_t> faces;
  const auto count = static_cast<uint32_t>(outline.size());
  for (const float z : {0.0f, Thick}) {
    const auto first = static_cast<uint32_t>(mesh->positions.size());
    for (const Vector2& point : outline) {
      mesh->positions.push_back({point.x, point.y, z});
      mesh->normals.push_back(z > 0 ? Forward : -Forward);
    }
    // A fan from the first point is enough as the outline is convex; the back is wound the other
    // way round, to face outwards.
    for (uint32_t i = 2; i < count; ++i) {
      const uint32_t one = first + i - 1, next = first + i;
      if (z > 0)
        faces.insert(faces.end(), {first, one, next});
      else
        faces.insert(faces.end(), {first, next, one});
    }
  }
  // The rim has points of its own, since its normals point sideways and those of the faces do not.
  // With five points a corner, i = 7 is corner 1, step 2: 135 degrees.
  const auto rim = static_cast<uint32_t>(mesh->positions.size());
  for (uint32_t i = 0; i < count; ++i) {
    const float turn = Pi / 2 * (static_cast<float>(i / (Steps + 1)) + static_cast<float>(i % (Steps + 1)) / Steps);
    for (const float z : {0.0f, Thick}) {
      mesh->positions.push_back({outline[i].x, outline[i].y, z});
      mesh->normals.push_back({std::cos(turn), std::sin(turn), 0});
    }
    const uint32_t here = rim + 2 * i, next = rim + 2 * ((i + 1) % count);
    faces.insert(faces.end(), {here, next, here + 1, here + 1, next, next + 1});
  }
  mesh->SetTriangles(std::move(faces));
  mesh->Changed();
  return mesh;
}

MeshRenderer& AddPart(Node& parent, const char* name, const Own<Mesh>& mesh, const Own<Material>& material) {
  Node& node = parent.AddChild(name);
  node.Add<QueltTraitsExempt>();
  node.Add<EditExcludeFromBounds>();
  return node.Add<MeshRenderer>([&](MeshRenderer& made) {
    if (mesh) made.SetMesh(mesh);
    made.SetMaterial(material);
  });
}

Own<Material> Matte(Color colour) {
  Own<Material> material = Material::Of("Standard/Lit");
  material->SetColor(colour);
  material->Set("_Smoothness", 0.2f);
  return material;
}

const Own<Material>& WoodMaterial() {
  static PerRun<Own<Material>> wood;
  if (!*wood) wood = Matte(Wood);
  return *wood;
}

}  // namespace

SignBoard& SignBoard::Behind(Node& words) {
  if (Node* known = words.Child("SignBoard")) return *known->Get<SignBoard>();
  Node& node = words.AddChild("SignBoard");
  node.Add<QueltTraitsExempt>();
  node.Add<EditExcludeFromBounds>();
  auto& board = node.Add<SignBoard>();
  // No mesh yet: Fit makes it. The material is this board's own, as Fit colours it, while posts
  // share theirs.
  board.board_ = AddPart(node, "Board", nullptr, Matte({1, 1, 1, 1}));
  return board;
}

void SignBoard::OnEnable() {
  auto& sides = node().parent()->Need<BothSides>();
  sides.depth = Through;
  sides.SetEnabled(true);
}

void SignBoard::OnDisable() {
  if (auto* sides = node().parent()->Get<BothSides>()) sides->SetEnabled(false);
}

void SignBoard::Fit(const Shape& shape) {
  const Vector3 scale = node().parent()->worldScale();
  const auto share = [](float by) { return 1 / std::max(std::abs(by), 0.0001f); };
  node().SetLocalPose({0, 0, BehindWords * share(scale.z)}, {}, {share(scale.x), share(scale.y), share(scale.z)});
  // The pose above comes first, as the scale can change while the shape does not.
  if (shape_ == shape) return;
  if (shape_.size != shape.size || shape_.radius != shape.radius) board_->SetMesh(BoardMesh(shape));
  board_->material()->SetColor(shape.colour.WithAlpha(1));
  shape_ = shape;
  nextLook_ = 0;
}

float SignBoard::PostLength() const {
  constexpr float Roof = 7, Wall = 0.3f, Highest = 2.6f, Lowest = 0.1f, Upright = 0.97f;  // metres; a cosine
  const Node& element = *node().parent()->parent();
  const Vector3 middle = node().position(), ahead = node().forward();
  if (Dot(node().rotation() * Up, Up) < Upright) return 0;
  const auto meets = [&](Vector3 way, float length) {
    return Physics::Nearest({middle + ahead * Thick, way}, length, {Physics::Filter::Usual, Physics::Filter::Pass},
                            [&](const Collider& one) {
                              const bool falls = one.body() && !one.body()->kinematic();
                              return !falls && !one.node().IsBelow(element);
                            });
  };
  // For a board 0.4 m high the ground must lie 0.3 to 2.8 m below the middle. A roof within 7 m or
  // something close behind the board also means no post.
  const auto ground = meets(-Up, Highest + shape_.size.y / 2);
  if (!ground || ground->distance < shape_.size.y / 2 + Lowest || meets(Up, Roof) || meets(ahead, Wall)) return 0;
  return ground->distance;
}

// The space around it may still be on its way, and a sign can be moved.
void SignBoard::OnLateFrame() {
  constexpr double LookEvery = 2, LookWhileMoved = 0.2;  // seconds
  const double now = Clock::Time();
  // Moving can bring the next look forward but not put it off, so a sign in constant motion is
  // still looked at every 0.2 s or so.
  if (std::exchange(place_, node().position()) != place_) nextLook_ = std::min(nextLook_, now + LookWhileMoved);
  if (now < nextLook_) return;
  nextLook_ = now + LookEvery;
  const float length = PostLength();
  if (length > 0 && !post_) post_ = AddPart(node(), "Post", Mesh::Cylinder(), WoodMaterial()).node();
  if (!post_) return;
  post_->SetActive(length > 0);
  const float top = -shape_.size.y / 2;  // both faces are written on
  // Height 0.4 and length 1.2 give top -0.2: a post from -0.2 to -1.2, its middle at -0.7. The y
  // scale is half its length, 0.5, as the cylinder is 2 high.
  post_->SetLocalPose({0, (top - length) / 2, Thick / 2}, {}, {PostWide, (top + length) / 2, PostWide});
}
