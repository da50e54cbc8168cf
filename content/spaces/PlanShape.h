#pragma once
#include <string>

#include "content/spaces/SpacePlan.h"
#include "engine/render/Material.h"
#include "engine/render/Mesh.h"

// Shapes of a plan that stand for themselves: they may move, and are lit like everything that does.
namespace PlanShape {

Own<Material> MakeMaterial(const Json& values);  // as in the plan's "materials"
Own<Mesh> MakeMesh(const SpacePlan::Surface& surface, const std::string& name, bool coloured = true);

}  // namespace PlanShape
