/*
 * Draws a texture over a render target as one quad, and lends out targets from a small pool that
 * recognises a free one by its count of owners.
 */
#include "engine/render/Blit.h"

#include "engine/device/Device.h"
#include "engine/render/DrawList.h"
#include "engine/render/Mesh.h"

void Blit(const Texture* from, RenderTarget& to, const Material* material, int pass, const Matrix4& placed) {
  Device::CatchUp(from);
  static const Own<Material> copy = Material::Of("Hidden/Copy");
  static const Own<Mesh> quad = [] {
    auto made = Make<Mesh>("Whole picture");
    made->positions = {{-1, -1, 0}, {-1, 1, 0}, {1, 1, 0}, {1, -1, 0}};
    made->uv[0] = std::vector<Vector2>{{0, 0}, {0, 1}, {1, 1}, {1, 0}};
    made->SetTriangles({0, 1, 2, 0, 2, 3});
    made->Changed();
    return made;
  }();
  uint32_t arrays = quad->arrays();
  TargetScope scope(to);
  DrawList::Prepare(material ? *material : *copy, pass, placed, from);
  // A copy, so the material keeps its own state. The quad must neither be hidden by depth nor
  // leave any, and a placed matrix that mirrors it must not make it vanish.
  DrawState state = (material ? *material : *copy).look().states[static_cast<size_t>(pass)];
  state.depth = Compare::Off;
  state.writeDepth = false;
  state.faces = Faces::Both;
  Device::SetState(state);
  Device::BindArrays(arrays);
  Device::Draw(0, 6, false);
}

Own<RenderTarget> TemporaryTarget(int width, int height, const TargetOptions& options) {
  struct Kept {
    Own<RenderTarget> target;
    TargetOptions options;
  };
  // Never destroyed, so no target is released while the program's statics are torn down.
  static std::vector<Kept>& pool = *new std::vector<Kept>;
  constexpr size_t Most = 8;
  for (const Kept& kept : pool) {
    if (kept.target->owners() == 1 && kept.target->width() == width && kept.target->height() == height &&
        kept.options == options) {
      return kept.target;
    }
  }
  // The limit is soft: if all 8 are in use, a ninth is added, and an idle one is dropped at a
  // later call.
  if (pool.size() >= Most) {
    auto idle = std::find_if(pool.begin(), pool.end(), [](const Kept& kept) { return kept.target->owners() == 1; });
    if (idle != pool.end()) pool.erase(idle);
  }
  pool.push_back({Make<RenderTarget>(width, height, options), options});
  return pool.back().target;
}
