/*
 * Puts a lit box with a collider into a stage, as something that editing code can work on without
 * a room. The node holds the pose, while the edit state is only kept in a field for tests to read.
 */
#pragma once
#include "app/making/editing/state/EditTarget.h"
#include "engine/physics/Collider.h"
#include "engine/render/Renderer.h"
#include "tests/support/engine/Stage.h"

// A cube that can be edited, on this device alone.
struct Block final : Quelt::Editing::IEditTarget {
  static Block& Put(Stage& stage, const char* name, Vector3 place, Vector3 size = One) {
    Node& node = stage.Add(name);
    node.SetLocalPose(place, {}, size);
    node.Add<MeshRenderer>([](MeshRenderer& shown) {
      shown.SetMesh(Mesh::Box());
      shown.SetMaterial(Make<Material>(Shader::Lit()));
    });
    // Mesh and collider keep the size of one, as RestBounds says; a larger block comes from the
    // node's scale alone.
    node.Add<Collider>().SetBox({}, One);
    return node.Add<Block>();
  }
  std::string Id() const override { return node().name; }
  std::optional<Bounds> RestBounds() const override { return Bounds{One * -0.5f, One * 0.5f}; }
  const Quelt::Editing::EditObjectState& State() const override { return state; }
  // Only stores the state: nothing about the node changes here, as only MoveTo touches its pose.
  void ApplyState(const Quelt::Editing::EditObjectState& next) override { state = next; }
  bool IsNetworked() const override { return false; }
  bool HasAuthority() const override { return true; }
  void RequestAuthority() override {}
  bool IsSurroundings() const override { return surrounds; }
  void MoveTo(const Quelt::Editing::EditPose& pose) override { pose.PutOn(node()); }
  Quelt::Editing::EditObjectState state;
  bool surrounds = false;
};
