#pragma once
#include <set>
#include <unordered_map>

#include "base/Task.h"
#include "base/data/Json.h"
#include "engine/physics/Physics.h"

namespace Quelt::Mcp {

// Draws a map of the open scene for an agent: for each cell of a grid, how high one can stand there, and what blocks
// the way to the next cell. Cells are separated by ";", heights by ",": "75b,0eb" is a table over the floor. The
// letters:
//
//   e  the floor belongs to the surroundings   b  something is in the way of a body; x: also of the surroundings
//   E  the way to +x is blocked, F also by the surroundings; N and G the same to +z
class QueltMcpMapper final : public Object {
 public:
  static constexpr double FrameBudgetMs = 2;
  static constexpr float Radius = 0.2f;  // metres
  static constexpr size_t MaxLevels = 6;

  static Task<Json> Answer(Json question);
  // Elements with one of these ids count as surroundings.
  static Task<Json> Map(std::set<std::string> environmentIds);

 private:
  enum class Owner : uint8_t { Player, Environment, Object };
  struct Way {
    bool blocked = false, byEnvironment = false;
  };
  Task<Json> Draw();
  void Cell(std::string& text, float x, float z, float top, float depth);
  void Level(std::string& text, const Physics::Hit& floor);
  Way Wall(Vector3 floor, Vector3 direction) const;
  Owner OwnerOf(const Collider& collider) const;

  std::set<std::string> environmentIds_;
  float cell_ = 0.5f;
  mutable std::unordered_map<const Collider*, Owner> owners_;
};

}  // namespace Quelt::Mcp
