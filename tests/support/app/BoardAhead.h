#pragma once
#include "app/blocks/world/triggers/WorldPointerListener.h"
#include "engine/render/Material.h"
#include "engine/render/Mesh.h"
#include "engine/render/Renderer.h"
#include "tests/support/engine/Stage.h"

// Puts a board of 1.6 by 0.9 metres before somebody's eye, and uses it: what opens now belongs to it.
inline Node& UseBoardAhead(Stage& stage, const Node& eye) {
  const Vector3 ahead = Vector3{eye.forward().x, 0, eye.forward().z}.Unit();
  Node& board = stage.Add("Board");
  board.SetPosition(eye.position() + ahead * 1.8f);
  board.SetRotation(Quaternion::Looking(ahead, Up));
  auto plate = Make<Mesh>("Board");
  plate->positions = {{-0.8f, -0.45f, 0}, {-0.8f, 0.45f, 0}, {0.8f, 0.45f, 0}, {0.8f, -0.45f, 0}};
  plate->SetTriangles({0, 1, 2, 0, 2, 3});
  plate->ComputeNormals();
  plate->Changed();
  auto& face = board.Add<MeshRenderer>();
  face.SetMesh(plate);
  face.SetMaterial(Material::Of("Standard/Lit"));
  WorldPointerListener::Acquire(board).UseFromPrompt();
  return board;
}
