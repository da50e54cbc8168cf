/*
 * Keeps the roles that objects can take on, and tells which of them an object has or could still
 * get. Has and Can decide for one role; Held, Open and Said ask them for the whole sorted list. A
 * role without its own test or removal falls back on the record stored in the element under its
 * block name. Registering a role renews its page in the object panel.
 */
#include "app/making/panels/QueltObjectRoles.h"

#include "app/backend/records/SceneDocument.h"
#include "app/interface/kit/QueltLoc.h"
#include "app/making/panels/QueltInspectorTabs.h"
#include "app/space/elements/QueltRecords.h"

namespace Quelt::Creator {

using UI::QueltLoc;

namespace {

// Each role has its own allocation, so pointers from All and Find outlast growth of the vector.
// Replacing a role frees the old one, and pointers to it with it.
PerRun<std::vector<std::unique_ptr<ObjectRole>>> roles;  // they stay where they are

// One broken feature must not take the whole panel with it.
bool Safe(const ObjectRole::Test& test, const RuntimeMadeObject& object) {
  try {
    // A missing test counts as no, just like one that throws.
    return test && test(object);
  } catch (...) {
    return false;
  }
}

const std::string& BlockOf(const ObjectRole& role) { return role.block.empty() ? role.id : role.block; }

template <class F>
std::vector<const ObjectRole*> Those(F wanted) {
  std::vector<const ObjectRole*> all = QueltObjectRoles::All();
  std::erase_if(all, [&](const ObjectRole* role) { return !wanted(*role); });
  return all;
}

}  // namespace

void QueltObjectRoles::Register(ObjectRole role) {
  std::erase_if(*roles, [&](const auto& other) { return other->id == role.id; });
  // Copied first, since the role is moved away in the next step.
  const std::string tab = role.tabId;
  roles->push_back(std::make_unique<ObjectRole>(std::move(role)));
  QueltInspectorTabs::Renew(tab);
}

std::vector<const ObjectRole*> QueltObjectRoles::All() {
  std::vector<const ObjectRole*> all;
  for (const auto& role : *roles) all.push_back(role.get());
  // Roles with an equal order stay as they were registered.
  std::ranges::stable_sort(all, {}, &ObjectRole::order);
  return all;
}

const ObjectRole* QueltObjectRoles::Find(std::string_view id) {
  auto found = std::ranges::find_if(*roles, [&](const auto& role) { return role->id == id; });
  return found == roles->end() ? nullptr : found->get();
}

const ObjectRole* QueltObjectRoles::ForTab(std::string_view tabId) {
  // Without the test for an empty id, the first role that has no page would match.
  auto found = std::ranges::find_if(*roles, [&](const auto& role) { return !tabId.empty() && role->tabId == tabId; });
  return found == roles->end() ? nullptr : found->get();
}

std::string QueltObjectRoles::TitleOf(const ObjectRole& role, const RuntimeMadeObject& object) {
  return role.titleFor ? role.titleFor(object) : QueltLoc::Get(role.titleKey);
}

std::string QueltObjectRoles::LineOf(const ObjectRole& role, const RuntimeMadeObject& object) {
  return role.lineFor ? role.lineFor(object) : QueltLoc::Get(role.lineKey);
}

std::string QueltObjectRoles::ChipOf(const ObjectRole& role, const RuntimeMadeObject& object) {
  // The role's own chip text comes first, then the title of its page, then the title of the role.
  if (!role.chipKey.empty()) return QueltLoc::Get(role.chipKey);
  const std::string_view tab = QueltInspectorTabs::TitleKeyOf(role.tabId);
  return tab.empty() ? TitleOf(role, object) : QueltLoc::Get(tab);
}

bool QueltObjectRoles::Has(const ObjectRole& role, const RuntimeMadeObject& object) {
  return role.has ? Safe(role.has, object) : QueltRecords::Read(object, BlockOf(role)).has_value();
}

bool QueltObjectRoles::Can(const ObjectRole& role, const RuntimeMadeObject& object) {
  // A `has` that throws counts as not having the role, so the role can still be offered.
  return (!role.can || Safe(role.can, object)) && !Has(role, object);
}

std::vector<const ObjectRole*> QueltObjectRoles::Open(const RuntimeMadeObject& object) {
  return Those([&](const ObjectRole& role) { return Can(role, object); });
}

std::vector<const ObjectRole*> QueltObjectRoles::Held(const RuntimeMadeObject& object) {
  return Those([&](const ObjectRole& role) { return Has(role, object); });
}

bool QueltObjectRoles::IsThing(const RuntimeMadeObject& object) {
  const IQueltRecord* record = object.objectData.get();
  // An object without data fails both casts and so isn't a thing.
  return !object.env && !object.isSceneEnvironment &&
         (dynamic_cast<const TPDocument*>(record) || dynamic_cast<const ElementsEnvironnement*>(record));
}

void QueltObjectRoles::Make(const ObjectRole& role, RuntimeMadeObject& object) {
  if (!role.make) return;
  // Holds a copy of the tab's id, because the answer may come after the role has been replaced.
  // The page opens only on true.
  role.make(object, ObjectRole::Done([tab = role.tabId](bool done) {
              if (done) QueltInspectorTabs::OpenSoon(tab);
            }));
}

void QueltObjectRoles::RemoveNow(const ObjectRole& role, RuntimeMadeObject& object) {
  if (role.remove)
    role.remove(object);
  else
    QueltRecords::Write(object, BlockOf(role), nullptr);
}

std::string QueltObjectRoles::Said(const RuntimeMadeObject& object) {
  std::string said = QueltLoc::Language() + "|";
  // One sign per role: if the first is held, the second possible and the third neither, "HC-"
  // follows the bar. With the language in front, a switch of language changes the text too.
  for (const ObjectRole* role : All()) said += Has(*role, object) ? 'H' : Can(*role, object) ? 'C' : '-';
  return said;
}

}  // namespace Quelt::Creator
