/*
 * Turns a list of unsaved entries into coloured nodes in the space and keeps references to them in
 * marks_. Show replaces whatever stood there before, and Clear destroys the nodes, also when the
 * object itself goes. The colour comes from the kind of change through RoleOf.
 */
#include "app/making/saving/QueltSceneMarks.h"

#include "app/interface/kit/QueltLoc.h"
#include "app/making/editing/marks/EditHighlightCage.h"
#include "app/making/panels/CreatorMarkers.h"
#include "app/people/pointing/QueltOutlineShell.h"
#include "app/space/elements/RuntimeMadeObject.h"
#include "engine/scene/Scene.h"

using Quelt::Creator::CreatorMarkers;

namespace {

Node& Pin(const QueltSceneChanges::Entry& entry, Color colour) {
  constexpr float Above = 0.6f, Head = 0.16f, Words = 0.28f;  // metres
  Node& pin = Scenes::Active().Add("RemovedPin");
  // The thing itself is gone, so the place comes from its saved record. An entry that gets here
  // must have one.
  pin.SetPosition(QueltObjectRecord::PoseOf(*entry.Saved).Position);
  CreatorMarkers::Part(pin, Mesh::Sphere(), Up * Above, {}, One * Head, colour);
  CreatorMarkers::Part(pin, Mesh::Cylinder(), Up * Above / 2, {}, {0.02f, Above / 2, 0.02f}, colour);
  // The name floats at 0.6 + 0.28 = 0.88 metres above the saved position, clear of the head at
  // 0.6.
  CreatorMarkers::Name(pin, Quelt::UI::QueltDefaultNames::Show(entry.Name), Up * (Above + Words));
  return pin;
}

}  // namespace

Quelt::UI::ColorRole QueltSceneMarks::RoleOf(QueltSceneChanges::Kind kind) {
  using Quelt::UI::ColorRole;
  switch (kind) {
    case QueltSceneChanges::Kind::Added: return ColorRole::Success;
    case QueltSceneChanges::Kind::Changed: return ColorRole::Warning;
    default: return ColorRole::Danger;
  }
}

void QueltSceneMarks::Show(const std::vector<QueltSceneChanges::Entry>& entries) {
  Clear();
  for (const auto& entry : entries) {
    const Color colour = CreatorMarkers::Theme(RoleOf(entry.Kind), {1, 0, 0, 1});
    if (entry.Kind == QueltSceneChanges::Kind::Removed) {
      marks_.emplace_back(Pin(entry, colour));
    } else if (entry.Made) {
      QueltOutlineShell& outline = QueltOutlineShell::Build(entry.Made->node());
      outline.Paint(colour);
      marks_.emplace_back(outline.node());
      // Words and lamps have no shape to draw a line around.
      auto& cage = Quelt::Editing::EditHighlightCage::Build(entry.Made->node());
      cage.Paint(colour);
      // Outline and cage are kept separately, so one changed element adds two nodes to marks_.
      marks_.emplace_back(cage.node());
    }
  }
}

void QueltSceneMarks::Clear() {
  // The list is emptied before the first node is destroyed. A reference may be empty by now if its
  // node has already gone.
  for (const auto& mark : std::exchange(marks_, {})) {
    if (mark) Destroy(*mark);
  }
}
