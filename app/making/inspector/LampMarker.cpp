#include "app/making/inspector/LampMarker.h"

#include "app/making/panels/CreatorMarkers.h"
#include "engine/render/Light.h"
#include "engine/render/Renderer.h"

using Quelt::Creator::CreatorMarkers;

void LampMarker::OnFrame() {
  const bool editing = CreatorMarkers::Editing();
  if (!ball_ && !editing) return;
  const auto* light = node().Below<Light>();
  if (!ball_) ball_ = CreatorMarkers::Part(node(), Mesh::Sphere(), {}, {}, One * Size, {1, 1, 1});
  if (ball_->active() != editing) ball_->SetActive(editing);
  if (!editing || !light) return;
  const Vector3 scale = node().worldScale();
  const float most = std::max({std::abs(scale.x), std::abs(scale.y), std::abs(scale.z), 1e-3f});
  if (const Vector3 size = One * (Size / most); ball_->localScale() != size) ball_->SetLocalScale(size);
  CreatorMarkers::TintAll(*ball_, Lerp(Color{1, 1, 1}, light->color, light->enabled() ? 1 : TakenUp).WithAlpha(0.9f));
}
