/*
 * Lets a person point at an object that is to take on a role. Ask gathers the objects that can
 * have it and passes them to ObjectPickerMode; the one picked goes to Become, which gives it the
 * role. An object that was selected before is selected again when the picking ends, with its
 * inspector page.
 */
#include "app/blocks/workspace/picking/ObjectRolePicker.h"

#include "app/blocks/workspace/picking/ObjectPickerMode.h"
#include "app/making/editing/state/EditTarget.h"
#include "app/making/panels/CreatorEdit.h"
#include "app/making/panels/QueltInspectorTabs.h"
#include "app/making/panels/QueltObjectRoles.h"
#include "app/room/QueltOnePanel.h"

namespace Quelt::Creator {

namespace {

bool CanBecome(const ObjectRole& role, const RuntimeMadeObject& thing) {
  const auto* target = thing.node().Get<Editing::IEditTarget>();
  return thing.node().shown() && target && !target->IsSurroundings() && QueltObjectRoles::Can(role, thing);
}

void Become(const std::string& role, RuntimeMadeObject& thing, const Action<RuntimeMadeObject&>& made) {
  // Looked up again by name, since time has passed while the person was picking.
  const ObjectRole* still = QueltObjectRoles::Find(role);
  if (!still) return;
  // With `made`, the object isn't selected here. The callback gets it only if the making succeeded
  // and the object still exists.
  if (made) {
    return still->make(thing, ObjectRole::Done([made, thing = Ref(thing)](bool done) {
                         if (done && thing) made(*thing);
                       }));
  }
  (*CreatorEdit::choose)(thing, false);
  QueltObjectRoles::Make(*still, thing);
}

}  // namespace

void ObjectRolePicker::Ask(const std::string& role, std::string lineKey, const Action<RuntimeMadeObject&>& made) {
  const ObjectRole* wanted = QueltObjectRoles::Find(role);
  if (!wanted) return;
  ObjectPickerMode::Question question{.lineKey = std::move(lineKey)};
  for (const RuntimeMadeObject* thing : *RuntimeMadeObject::All) {
    if (CanBecome(*wanted, *thing)) question.things.push_back({Ref(thing->node()), ""});
  }
  if (RuntimeMadeObject* selected = QueltInspectorTabs::Selected()) {
    // Since `ended` runs before `chosen`, a selection made in Become comes later and prevails over
    // this one.
    question.ended = {selected, [selected, page = QueltInspectorTabs::Shown()] {
                        (*CreatorEdit::choose)(*selected, false);
                        QueltInspectorTabs::OpenSoon(page);
                      }};
  }
  question.chosen = Action<const ObjectPickerMode::Thing&>([role, made](const ObjectPickerMode::Thing& chosen) {
    // The object may have gone by now, in which case nothing is made.
    if (auto* thing = chosen.node ? chosen.node->Get<RuntimeMadeObject>() : nullptr) Become(role, *thing, made);
  });
  QueltOnePanel::Close(QueltOnePanel::Tools);
  ObjectPickerMode::Ask(std::move(question));
}

}  // namespace Quelt::Creator
