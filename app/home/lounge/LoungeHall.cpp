/*
 * Furnishes a hall from its plan and brings it to life. Build shows the plan under the given node,
 * keeps the surroundings that come with it for later, and then uses a short-lived LoungeHall,
 * which only refers to node and plan, to add television, board, fire, clock, pieces and exhibits.
 * Places and sizes come from the plan by name, and a piece's name decides how it behaves. Order
 * matters: things looked up among the hall's children must have been built before. What stays is
 * the content component on the hall's node, which is returned.
 */
#include "app/home/lounge/LoungeHall.h"

#include "app/home/lounge/QueltLoungeBoard.h"
#include "app/home/lounge/QueltLoungeContent.h"
#include "app/home/lounge/QueltLoungeExhibit.h"
#include "app/home/lounge/QueltLoungeGrabbable.h"
#include "app/home/lounge/QueltLoungeHomeTv.h"
#include "app/home/lounge/QueltLoungeMedia.h"
#include "app/home/lounge/QueltLoungeMirror.h"
#include "app/home/lounge/QueltLoungeProps.h"
#include "app/home/lounge/QueltLoungeSounds.h"
#include "app/home/lounge/QueltLoungeToggle.h"
#include "app/home/lounge/QueltLoungeXylophone.h"
#include "app/space/surroundings/Surroundings.h"
#include "content/motions/BodyPlans.h"
#include "engine/bundles/Resources.h"
#include "engine/physics/Collider.h"

namespace {

// The hall's own surroundings, as they are where it stands.
Environment Moved(Environment around, Vector3 by) {
  // Light grids and the shadow box carry absolute positions that don't follow the node, so they
  // are shifted by hand. With the hall 1000 down, a grid line at y = 2 goes to -998.
  for (LightGrid& grid : around.grids) {
    grid.area = {grid.area.min + by, grid.area.max + by};
    for (float& x : grid.x) x += by.x;
    for (float& y : grid.y) y += by.y;
    for (float& z : grid.z) z += by.z;
  }
  around.shadowBox = {around.shadowBox.min + by, around.shadowBox.max + by};
  return around;
}

Own<Material> Cloth(const Color& color) {
  Own<Material> made = Material::Of("Standard/Lit");
  made->SetColor(color);
  return made;
}

// Adds up the bounds of the meshes as they are, without the poses of the nodes that carry them, so
// the meshes have to be laid out in the piece's own space.
Bounds Shape(const Node& thing) {
  Bounds all;
  for (const MeshRenderer* part : thing.AllBelow<MeshRenderer>()) all.Add(part->mesh()->bounds);
  return all;
}

SoundSource& AddVoice(Node& node) {
  return node.Add<SoundSource>([](SoundSource& made) {
    made.spatial = 1;
    made.maxDistance = 14;
  });
}

ParticleRenderer& AddSparks(Node& parent, std::string name, float size, float speed) {
  return parent.AddChild(std::move(name)).Add<ParticleRenderer>([&](ParticleRenderer& made) {
    made.SetMaterial(ParticleRenderer::Surface(ParticleRenderer::Shape::Star));
    // Together with a rate of 0, this keeps the sparks from coming by themselves: they wait for
    // someone to set them off.
    made.playsOnStart = false;
    // The area they start from grows with the sparks: a size of 0.05 gives a radius of 0.4, and
    // 0.015 gives 0.12.
    made.SetLook({.rate = 0,
                  .radius = size * 8,
                  .slant = 180,
                  .life = {0.5f, 1.1f},
                  .speed = {speed / 2, speed},
                  .size = {size / 2, size},
                  .drag = 0.6f,
                  .first = {1, 0.95f, 0.7f, 1},
                  .other = {0.7f, 1, 1, 1},
                  .glow = 1,
                  .inWorld = true});
  });
}

}  // namespace

QueltLoungeContent& LoungeHall::Build(Node& hall, const FurnishedSpace& plan, Vector3 place) {
  hall.SetPosition(place);
  auto& content = hall.Add<QueltLoungeContent>();
  Environment& now = Environment::Now();
  // The current surroundings are set aside and emptied, so that what is in them after the plan is
  // shown belongs to the hall alone.
  const Environment room = std::exchange(now, {});
  plan.Show(hall);
  // Takes the hall's surroundings out, moved to where it stands, and puts the room's back in the
  // same step. Building therefore leaves the current surroundings as they were; the hall's count
  // only once this component applies them.
  content.lighting = hall.Add<QueltLoungeLighting>(
      [&](QueltLoungeLighting& lighting) { lighting.hall = Moved(std::exchange(now, room), place); });
  Surroundings::SmoothForHeadset(hall, plan);
  Surroundings::MakeSolid(hall, plan);

  const LoungeHall made(hall, plan);
  content.spawn = made.At("spawn", "Spawn");
  content.walk = BodyPlans::Player();
  content.glove = Cloth(Color::Hex(0xF4EBDD));
  content.cuff = Cloth(Color::Hex(0x2C7A6E));
  content.appear = AddSparks(hall, "Appear", 0.05f, 1.2f);
  made.AddTelevision();
  made.AddBoard();
  made.AddFire();
  made.AddClock();
  const std::vector<std::string> pieces = plan.Pieces();
  for (size_t i = 0; i < pieces.size(); ++i) made.AddPiece(plan.BuildPiece(hall, i));
  // Comes after the pieces, as it takes two of them from the hall and puts them on their stands.
  made.AddExhibits();
  return content;
}

// Makes a new child of the hall at the plan's place of that name. The number picks one of several
// places with the same name and must be below their count; the turn is added to the place's
// heading, in degrees.
Node& LoungeHall::At(const std::string& place, std::string name, size_t number, float turned) const {
  const FurnishedSpace::Place at = plan_.Places(place)[number];
  Node& made = hall_.AddChild(std::move(name));
  made.SetLocalPose(at.position, Quaternion::Euler({0, at.heading + turned, 0}), One);
  return made;
}

void LoungeHall::AddTelevision() const {
  Node& face = At("television", "Television", 0, 180);
  const Vector2 size = plan_.Size("television");
  face.SetLocalScale({size.x, size.y, 1});
  face.Add<MeshRenderer>([](MeshRenderer& screen) {
    screen.SetMesh(Mesh::Quad());
    screen.shadows = Shadows::Off;
  });
  face.Add<QueltLoungeMedia>([&](QueltLoungeMedia& media) {
    // Taken from the same size that stretches the quad, so pictures can be fitted to the screen's
    // real shape.
    media.aspect = size.x / size.y;
    for (const char* picture : {"terrace", "garden", "planets", "reading", "welcome"})
      media.playlist.items.push_back({Resources::Get<Texture>(std::string("pictures/") + picture)});
  });
  face.Add<QueltLoungeHomeTv>();
}

void LoungeHall::AddBoard() const {
  At("controller board", "Board").Add<QueltLoungeBoard>([this](QueltLoungeBoard& board) {
    board.size = plan_.Size("controller board");
  });
}

void LoungeHall::AddFire() const {
  Node& fire = At("fire", "Fire");
  Node& glow = fire.AddChild("Glow");
  glow.SetLocalPosition({0, 0.25f, 0.45f});
  auto& light = glow.Add<Light>([](Light& lamp) {
    lamp.color = Color::Hex(0xFFB066);
    lamp.range = 4.5f;
  });
  glow.Add<QueltLoungeFlicker>();
  auto& crackle = fire.Add<SoundSource>();
  fire.Add<QueltLoungeLoop>();
  At("fire switch", "Fire switch").Add<QueltLoungeToggle>([&](QueltLoungeToggle& toggle) {
    toggle.lights = {light};
    toggle.sounds = {crackle};
    // The flames are part of what the plan has already shown, since the pieces are built only
    // after this. Without them the switch still works light and sound.
    if (Node* flames = hall_.Child("fire")) toggle.objects = {*flames};
  });
}

void LoungeHall::AddClock() const {
  Node& clock = At("clock", "Clock", 0, 180);
  const Own<Material> ink = Cloth(Color::Hex(0x36415A));
  // Makes a hand as two nodes: the outer one sits on the clock's centre and is the one to turn,
  // the inner one carries the box.
  const auto hand = [&](std::string name, float length, float width) -> Node& {
    Node& made = clock.AddChild(std::move(name));
    Node& piece = made.AddChild("Piece");
    // Shifts the box so that it reaches 1.5 cm past the centre: a hand of 0.1 has its middle at
    // 0.035 and runs from -0.015 to 0.085.
    piece.SetLocalPose(Up * (length / 2 - 0.015f), {}, {width, length, 0.002f});
    piece.Add<MeshRenderer>([&](MeshRenderer& shown) {
      shown.SetMesh(Mesh::Box());
      shown.SetMaterial(ink);
    });
    return made;
  };
  auto& made = clock.Add<QueltLoungeClock>();
  made.hourHand = hand("HourHand", 0.1f, 0.014f);
  made.minuteHand = hand("MinuteHand", 0.15f, 0.009f);
  made.ticker = AddVoice(clock);
}

// A ray that meets the thing on show, or what it stands on, tells the exhibit: they are one body.
void LoungeHall::AddExhibits() const {
  const struct {
    const char *piece, *key;
  } shown[] = {{"globe", "lounge.exhibit.globe"}, {"exhibit", "lounge.exhibit.boat"}};
  for (size_t i = 0; i < std::size(shown); ++i) {
    // The index goes to the plan as well: its first place for exhibits is the globe's and its
    // second the boat's, so the order of the table has to match the plan.
    Node& stand = At("exhibits", "Exhibit", i);
    stand.Add<Body>([](Body& body) { body.SetKinematic(true); });
    // Stands on the floor: a height of 0.88 around a middle of 0.44 runs from 0 to 0.88.
    stand.Add<Collider>([](Collider& plinth) { plinth.SetBox(Up * 0.44f, {0.52f, 0.88f, 0.52f}); });
    stand.Add<QueltLoungeExhibit>([&](QueltLoungeExhibit& exhibit) {
      exhibit.key = shown[i].key;
      exhibit.cardHeight = 1.75f;
      // The front of the plinth is at 0.26, half of its 0.52, so the plaque is 2 mm in front of
      // it.
      exhibit.plaqueOffset = {0, 0.74f, 0.262f};
    });
    // Under the stand, the collider that AddPiece gave the piece belongs to the stand's body. If
    // the plan has no such piece, the stand remains without it.
    if (Node* piece = hall_.Child(shown[i].piece)) piece->SetParent(&stand);
  }
}

// Gives a piece its collider and behaviour by its name. The names must match the plan's exactly; a
// piece with another name stays as the plan built it.
void LoungeHall::AddPiece(Node& piece) const {
  const Bounds shape = Shape(piece);
  const auto solid = [&] { piece.Add<Collider>([&](Collider& made) { made.SetBox(shape.center(), shape.size()); }); };
  if (piece.name.starts_with("note ")) {
    piece.Add<Collider>([&](Collider& made) {
      // Raises the middle by 2 cm and the height by 4, so the bottom stays and the top goes up 4
      // cm. A bar from 0 to 0.02 is felt from 0 to 0.06. As a trigger it reports the touch without
      // stopping what touches it.
      made.SetBox(shape.center() + Up * 0.02f, shape.size() + Up * 0.04f);
      made.SetTrigger(true);
    });
    piece.Add<QueltLoungeXyloBar>([&](QueltLoungeXyloBar& bar) {
      // Counts from 0, by the last character alone: "note 1" is 0 and "note 8" is 7.
      bar.note = piece.name.back() - '1';
      bar.voice = AddVoice(piece);
      bar.spark = AddSparks(piece, "Spark", 0.015f, 0.5f);
    });
  } else if (piece.name == "mallet") {
    solid();
    piece.Add<Body>([](Body& body) { body.SetMass(0.1f); });
    piece.Add<QueltLoungeGrabbable>();
    piece.Add<QueltLoungeMallet>();
  } else if (piece.name == "ball") {
    // The ball is centred on the piece's origin, not on its bounds, so the mesh must be, too. Half
    // the height is its radius.
    piece.Add<Collider>([&](Collider& made) { made.SetBall({}, shape.size().y / 2); });
    piece.Add<Body>([](Body& body) { body.SetMass(0.2f); });
    piece.Add<QueltLoungeGrabbable>();
  } else if (piece.name == "globe") {
    piece.Add<Collider>([&](Collider& made) { made.SetBall({}, shape.size().y / 2); });
    piece.Add<QueltLoungeGlobe>();
  } else if (piece.name == "exhibit") {
    // Gets no body of its own, as the stand's body takes it in later.
    solid();
  } else if (piece.name == "planets") {
    piece.Add<QueltLoungeFloat>();
  } else if (piece.name == "mirror") {
    piece.Add<QueltLoungeMirror>();
  }
}
