/*
 * Turns the text map into pairs of value and child once, in OnCreate; from then on OnLab activates
 * the child whose value the parameter has and deactivates the others. If asked to, it then fits
 * the node's box collider to the child that Shown finds active.
 */
#include "app/lab/core/LabVariant.h"

#include "app/lab/core/LabObject.h"
#include "app/lab/core/LabParts.h"
#include "base/Text.h"
#include "engine/physics/Collider.h"
#include "engine/render/Renderer.h"

namespace Quelt::Interactables {

void LabVariant::OnCreate() {
  for (const std::string& entry : map) {
    const auto pieces = Text::Split(entry, "=");
    Node* child = pieces.size() == 2 ? LabParts::Find(&node(), pieces[1]) : nullptr;
    if (!child) continue;
    // A value that is listed twice keeps the last child that was found. An entry without a child
    // is skipped before this and leaves the earlier one in place.
    std::erase_if(*parts_, [&](const auto& part) { return part.first == pieces[0]; });
    parts_->emplace_back(pieces[0], *child);
  }
}

void LabVariant::OnLab(LabObject& lab, const LabChange& change) {
  if (!change.Has(param)) return;
  std::string value = lab.Text(param);
  const KindDef* kind = lab.Def();
  const ParamDef* parameter = kind ? kind->Param(param) : nullptr;
  const auto has = [&](const auto& part) { return part.first == value; };
  // A value without a child falls back to the parameter's default. If that has no child either,
  // all of them are hidden and the collider keeps the box it had.
  if (std::ranges::none_of(*parts_, has) && parameter) value = AsText(parameter->def).value_or("");
  for (const auto& [name, child] : *parts_) {
    if (child) child->SetActive(name == value);
  }
  const Node* shown = fitsBody ? Shown() : nullptr;
  const auto* piece = shown ? shown->Get<MeshRenderer>() : nullptr;
  if (piece) node().Need<Collider>().SetBox(shown->localPosition(), piece->mesh()->bounds.size());
}

Node* LabVariant::Shown() const {
  auto shown = std::ranges::find_if(*parts_, [](const auto& part) { return part.second && part.second->active(); });
  return shown == parts_->end() ? nullptr : shown->second.Get();
}

}  // namespace Quelt::Interactables
