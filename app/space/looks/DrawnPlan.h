#pragma once
#include <map>
#include <vector>

#include "base/data/Json.h"
#include "engine/render/Material.h"
#include "engine/render/Mesh.h"
#include "engine/scene/Node.h"

// Things whose shapes come with the program as a plan of boxes, rings and plates (see SpacePlan). Their meshes are made
// when they are first asked for, and shared by all that look the same.
class DrawnPlan {
 public:
  struct Part {
    Own<Mesh> mesh;
    Own<Material> material;
  };
  explicit DrawnPlan(const char* asset) : asset_(asset) {}  // "worn/pieces.json"

  const Json& values();  // of the plan; one without anything where it can't be read
  // `swap` gives colours of the palette others: {"terra": "#3F6FD8"}.
  const std::vector<Part>& Of(const std::string& object, const Json& swap = {});
  Node& Hang(Node& parent, const std::string& object);  // below it, as a node of that name

 private:
  Own<Material> MaterialOf(const std::string& name);
  const char* asset_;
  Json plan_;
  std::map<std::string, Own<Material>> materials_;
  std::map<std::string, std::vector<Part>> made_;
};
