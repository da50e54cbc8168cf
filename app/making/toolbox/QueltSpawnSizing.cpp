#include "app/making/toolbox/QueltSpawnSizing.h"

#include "app/backend/records/ToolBoxBTN.h"
#include "app/space/nodes/EditBounds.h"

using Kind = Quelt::UI::QueltObjectKinds::Kind;

float QueltSpawnSizing::Target(const ToolBoxBTN* tile) {
  if (!tile || tile->scale > 0) return 0;
  auto* model = std::get_if<EnvironementObject>(&tile->data);
  if (model && model->is3dModel == "0") return KeepSize;
  return Target(Quelt::UI::QueltObjectKinds::OfTool(tile->objtype));
}

float QueltSpawnSizing::Target(Kind kind) {
  switch (kind) {
    case Kind::Model: return Solid;
    case Kind::Image:
    case Kind::Video:
    case Kind::Text:
    case Kind::Document: return Flat;
    default: return 0;
  }
}

float QueltSpawnSizing::Fit(const Bounds& box, float target) {
  const Vector3 size = box.size();
  const float most = std::max({size.x, size.y, size.z});
  return target <= 0 || most <= Degenerate ? 0 : target / most;
}

std::optional<Bounds> QueltSpawnSizing::TryMeasure(const Node* root) {
  return root ? EditBounds::TryMeasure(*root, *root) : std::nullopt;
}
