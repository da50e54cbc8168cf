#pragma once
#include "base/Task.h"
#include "engine/device/RenderTarget.h"
#include "engine/render/Material.h"
#include "engine/scene/Node.h"

// Sees its surroundings from one point, for what is shiny near it to mirror. It looks when it is told to.
class ReflectionProbe final : public Component {
 public:
  Vector3 center;  // of the box it serves, from its node
  Vector3 size{10, 10, 10};
  bool boxed = true;   // surroundings are as far away as the sides of the box
  int importance = 0;  // of two that serve a place, the higher one counts, then the smaller box
  int resolution = 128;
  float intensity = 1, near = 0.3f, far = 1000, shadowDistance = 30;
  uint32_t layers = ~0u;    // that it sees
  Own<Material> sky;        // instead of the scene's
  Own<Texture> ownTexture;  // a finished cube, instead of looking

  // All sides at once, or a part of one in each frame. Answers a number to ask after.
  int Render(bool overFrames = false);
  bool Finished(int request) const;
  Texture* texture() const;  // none as long as it hasn't looked
  Bounds WorldBox() const;

  static std::span<ReflectionProbe* const> All();
  static ReflectionProbe* For(Vector3 place);
  static Event<ReflectionProbe&, bool>& changed();  // true: added, false: gone
  static void Advance();                            // once a frame
  // Without a window nothing is drawn until somebody looks at it. Skies are seen in any case.
  static void CatchUp(bool mirrored = true);

  void OnEnable() override;
  void OnDisable() override;

 private:
  static constexpr int Parts = 4;  // of a side
  int Wanted() const;              // pixels along a side
  void NeedCube();
  Task<> BringCube();
  void DrawSide(int side, int part = 0, int parts = 1);
  Live<Own<RenderTarget>> cube_, side_;   // the one that is being drawn: nobody sees it half done
  Live<int> next_, requests_, finished_;  // the part to draw next; numbers of requests
  Live<bool> running_, missed_, late_;    // a part wasn't drawn; so all of it is once somebody looks
  Live<bool> bringing_;                   // the cube is on its way
};
