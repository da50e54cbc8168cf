#pragma once
#include <map>
#include <optional>
#include <string>
#include <vector>

#include "base/data/Json.h"
#include "content/spaces/ObjectsInMesh.h"
#include "content/spaces/SpacePlan.h"
#include "engine/files/Pixels.h"
#include "engine/render/Material.h"
#include "engine/render/Mesh.h"
#include "engine/scene/Node.h"

class SoftLight;

// A space that comes with the program: its building and furniture with their light, the places in it that
// others use, and what stops who walks. Everything in the world's axes.
class FurnishedSpace {
 public:
  struct Place {
    Vector3 position;
    float heading = 0;  // degrees
    std::string what;
  };
  struct Wall {  // a box, or a ramp that rises along an axis
    std::string name;
    Bounds bounds;
    Vector3 rises;
    bool unseen = false;  // it only keeps people from falling off an edge
  };

  struct Thing {  // what one bumps into: a box that may be turned, or a round one
    std::string name;
    Vector3 center, size;
    float heading = 0;  // degrees
    bool round = false;
    std::string arrangement;     // it stands there only in this one; empty: always
    std::vector<Vector3> seats;  // where the hips of those are who sit on it; they look along its heading
    bool unseen = false;         // nothing is drawn there: it only keeps people from falling off an edge
  };

  // Reads assets/worlds/NAME.json, best on a worker. The build has worked out its light. Where no folder has that, it
  // takes a second, and is then kept in the last of them. Answers what is wrong, or nothing.
  static std::string Read(const std::string& name, FurnishedSpace& into,
                          const std::vector<std::string>& folders = Folders());
  static std::vector<std::string> Names();

  // Makes its meshes below a node, a child for each group ("overhead" and "lamps" can be hidden to look in from
  // above), with its sun, and sets the scene's environment.
  void Show(Node& parent) const;
  // One of its objects as a node of its own: to be moved, or found by name.
  Node& Build(Node& parent, const std::string& object) const;
  // Names the pieces that the plan leaves out of the building, because they move or are taken. A name says what its
  // piece is for.
  std::vector<std::string> Pieces() const;
  Node& BuildPiece(Node& parent, size_t number) const;  // in its place
  // Ways in which its furniture can stand: one has tables, another rows of chairs. The child of that name is shown or
  // hidden; at first the first one is shown.
  std::vector<std::string> Arrangements() const;
  // Below this node, of those that Show makes, stands what moves or is taken in play: a node for each piece in the
  // plan's group of that name, in its place before that, named as the plan calls it and in the plan's order. What only
  // a game shows is hidden.
  static constexpr const char* Moving = "moving";
  // The smoothness of a material that gleams less in a headset; none if it looks the same there.
  std::optional<float> SmoothnessInHeadset(const std::string& material) const;

  std::vector<Place> Places(const std::string& kind) const;                              // "spawn", "seats", "pictures"
  std::optional<Place> FindPlace(const std::string& kind, std::string_view what) const;  // the one of that name
  Vector2 Size(const std::string& kind) const;                                           // of what hangs at such places
  std::string Said(const std::string& kind, const std::string& key) const;  // what else the plan says of them
  std::vector<Wall> Walls() const;
  std::vector<Thing> Furniture() const;

  // Points between which people can stroll without stumbling, and which of them a straight way joins.
  struct Walks {
    std::vector<Vector3> at;
    std::vector<std::pair<size_t, size_t>> ways;
  };
  Walks GetWalks() const;

  // For tests and pictures: a named view.
  struct View {
    Vector3 eye, target;
    float angle = 60;
    std::vector<std::string> without;
  };
  View GetView(const std::string& name) const;

 private:
  Node& Build(Node& parent, const std::string& name, Json line) const;
  struct Surface {
    std::string group, material;
    std::vector<Vector3> positions, normals, colors, light;
    std::vector<uint32_t> indices;
    std::vector<std::array<uint32_t, 2>> objects;  // the first triangle of each, and which one it is
    bool IsBuilding() const { return group == "building" || group == "overhead"; }
  };
  struct Drawn {
    Own<Mesh> mesh;
    std::vector<ObjectsInMesh::One> objects;  // not of a building
  };
  static std::vector<Drawn> Meshes(const Surface& surface);
  std::map<uint32_t, Vector3> Fronts() const;  // of the objects that have one
  static std::vector<std::string> Folders();
  void Build();
  void Take(const SpacePlan::Surface& from, const SoftLight& light);
  void BuildMoving();
  void ShowMoving(Node& parent) const;
  std::string Packed() const;
  bool Unpack(std::string_view packed);
  void SetEnvironment(Node& parent) const;
  Own<Material> MakeMaterial(const std::string& name, const Own<Texture>& ground) const;

  Json plan_;
  std::vector<Surface> surfaces_;
  struct Piece {  // of what moves
    Place place;  // and its name
    float size = 1;
    size_t shape = 0;
    bool hidden = false;  // until a game shows it
  };
  std::vector<Piece> moving_;
  std::vector<std::vector<SpacePlan::Surface>> shapes_;  // pieces that look the same share one
  std::optional<Pixels> lawn_;                           // if a part of it is mown
  int groundWidth_ = 0, groundHeight_ = 0;
  std::vector<std::vector<Vector3>> grounds_;  // their light, for each arrangement
};
