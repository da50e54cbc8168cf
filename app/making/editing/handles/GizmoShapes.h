#pragma once
#include "engine/render/Mesh.h"

// What handles are made of, around the y axis.
namespace Quelt::Editing::GizmoShapes {
Own<Mesh> Rod(float from, float to, float radius);
Own<Mesh> Cone(float from, float to, float radius);
Own<Mesh> Ring(float radius, float tube);
}  // namespace Quelt::Editing::GizmoShapes
