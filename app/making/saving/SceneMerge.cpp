/*
 * Compares three states of an element, as it was before, as it is here and as others have saved
 * it, and sorts the outcome into taken, conflicts and both. The constructor first sends the
 * scene's elements that live here through Look, then goes through the saved records that have no
 * element here. Both joins two changes to one element, aspect by aspect and, for the settings,
 * member by member. Where ours simply stands, there is no entry.
 */
#include "app/making/saving/SceneMerge.h"

#include "app/making/saving/RoomBaseline.h"
#include "app/space/elements/QueltBlob.h"
#include "app/space/elements/QueltRemovedObjects.h"
#include "app/space/elements/RuntimeMadeObject.h"

using Records = QueltObjectRecord;
using Kind = QueltSceneChanges::Kind;

namespace {

// It was placed from the saved space, by whomever.
bool CameFromLevel(const RuntimeMadeObject& element) {
  constexpr size_t IdPlace = 6;
  NetView* view = element.node().Get<NetView>();
  // Index 6 needs at least seven values. Without them, or without a NetView, the element counts as
  // not placed from the saved space.
  if (!view || view->view().createdWith.size() <= IdPlace) return false;
  return !view->view().createdWith[IdPlace].Or<std::string>("").empty();
}

// For each member of the settings: theirs where only they have changed it. None where both have.
std::optional<Json> BothSettings(const Json& before, const Json& ours, const Json& theirs) {
  // A missing member reads as null, so one that others deleted compares like any other change.
  auto at = [](const Json& tree, const std::string& key) { return tree.contains(key) ? tree.at(key) : Json(); };
  Json all = ours;
  std::set<std::string> keys;
  for (const Json* tree : {&before, &ours, &theirs}) {
    for (const auto& [key, value] : tree->items()) keys.insert(key);
  }
  for (const std::string& key : keys) {
    const Json was = at(before, key), mine = at(ours, key), other = at(theirs, key);
    // With 1 before, 2 here and 1 there, our 2 stays; 1, 1 and 3 takes their 3; 1, 2 and 3 ends
    // the merge for all members.
    if (other == was || other == mine) continue;
    if (mine != was) return {};
    if (other.is_null())
      all.erase(key);
    else
      all[key] = other;
  }
  return all;
}

}  // namespace

SceneMerge::SceneMerge(const SceneRecords& saved, const TP& before) {
  std::set<std::string> known;
  SceneRecords::Each(before, [&](const IQueltRecord& record) { known.insert(*record.randomNumber); });
  for (RuntimeMadeObject* element : RuntimeMadeObject::All.Get()) {
    if (QueltSceneChanges::BelongsToScene(*element))
      Look(*element, saved, known.contains(element->objectApiID) || CameFromLevel(*element));
  }
  SceneRecords::Each(saved.details(), [&](const IQueltRecord& record) {
    const std::string& id = *record.randomNumber;
    if (RuntimeMadeObject::WithId(id)) return;
    Entry entry{.Kind = Kind::Removed, .Id = id, .Saved = record.Copy()};
    entry.Name = QueltSceneChanges::NameOf(nullptr, record);
    const bool removed = QueltRemovedObjects::WasRemoved(id);
    const auto then = removed ? RoomBaseline::Instance->BeforeRemoval(record) : nullptr;
    if (then) {
      // We removed it. If others have changed it since, somebody must choose; if not, the removal
      // stands without an entry.
      if (Records::Diff(*then, record)) conflicts.push_back(std::move(entry));
    } else if (!known.contains(id) && (removed || !QueltRemovedObjects::IsGone(id))) {
      taken.push_back(std::move(entry));  // new, or it was removed for good and others have brought it back
    }
  });
}

void SceneMerge::Look(RuntimeMadeObject& element, const SceneRecords& saved, bool wasSaved) {
  const std::shared_ptr<IQueltRecord> ours = Records::Capture(element),
                                      before = RoomBaseline::Instance->Before(element);
  const IQueltRecord* theirs = saved.Find(element.objectApiID);
  Entry entry{.Kind = theirs ? Kind::Changed : Kind::Added, .Id = element.objectApiID, .Made = Ref(element)};
  entry.Name = QueltSceneChanges::NameOf(&element, *ours);
  // An element that wasn't saved before either is new here and needs no entry. Otherwise their
  // deletion is taken over, unless we have changed the element.
  if (!theirs) {
    // Others have deleted it.
    if (wasSaved) (before && Records::Diff(*before, *ours) ? conflicts : taken).push_back(std::move(entry));
    return;
  }
  if (!Records::Diff(*theirs, *ours)) return;
  entry.Saved = theirs->Copy();
  // From here on the two differ. If we changed nothing, theirs is taken; if they changed nothing,
  // ours stays without an entry.
  if (!before || !Records::Diff(*before, *ours)) return taken.push_back(std::move(entry));
  if (!Records::Diff(*before, *theirs)) return;
  if (std::shared_ptr<IQueltRecord> all = Both(*before, *ours, *theirs)) {
    both[entry.Id] = all;
    // Taking over this entry must lead to the joined record, not to theirs, or our own change
    // would be lost.
    entry.Saved = std::move(all);
    return taken.push_back(std::move(entry));
  }
  conflicts.push_back(std::move(entry));
}

std::shared_ptr<IQueltRecord> SceneMerge::Both(const IQueltRecord& before, const IQueltRecord& ours,
                                               const IQueltRecord& theirs) {
  constexpr int32_t Plain = ~Records::Settings;
  const int32_t mine = Records::Diff(before, ours) & Plain, other = Records::Diff(before, theirs) & Plain;
  const auto settings = BothSettings(QueltBlob::Parse(before.RecordProps()), QueltBlob::Parse(ours.RecordProps()),
                                     QueltBlob::Parse(theirs.RecordProps()));
  // An aspect blocks the merge if its bit is set in all three: both changed it, and to different
  // values. If both moved the element to the same place, Moved is missing from the third and
  // blocks nothing.
  if ((mine & other & Records::Diff(ours, theirs)) || !settings || !SceneRecords::SameSort(ours, theirs))
    return nullptr;
  std::shared_ptr<IQueltRecord> all = ours.Copy();
  auto take = [&](int32_t change, auto... members) {
    if (other & change & ~mine) ((all.get()->*members = theirs.*members), ...);
  };
  using R = IQueltRecord;
  // Position, rotation and scale can come from different sides, so they are gathered here and
  // written together at the end.
  auto pose = Records::PoseOf(ours);
  const auto there = Records::PoseOf(theirs);
  if (other & ~mine & Records::Moved) pose.Position = there.Position;
  if (other & ~mine & Records::Turned) pose.Rotation = there.Rotation;
  if (other & ~mine & Records::Resized) pose.Scale = there.Scale;
  if (other & ~mine & Records::Renamed) all->SetRecordName(theirs.RecordName());
  if (other & ~mine & Records::File) Records::SetFile(*all, Records::FileOf(theirs));
  take(Records::Physics, &R::gravity, &R::kinematic, &R::frozenPosition, &R::frozenRotation);
  take(Records::Physics, &R::mass);
  take(Records::Solid, &R::isTrigger, &R::isMeshCollider);
  take(Records::Visible, &R::isMeshVisible, &R::isActive);
  take(Records::Grab, &R::grabbable, &R::distanceGrabbable);
  if (auto* words = dynamic_cast<TPTexte*>(all.get()); words && (other & ~mine & Records::Text)) {
    // The cast holds because SameSort has found both records to be of the same type.
    const auto& row = static_cast<const TPTexte&>(theirs);
    words->Text = row.Text;
    words->Couleur = row.Couleur;
    words->Taille = row.Taille;
  }
  if (auto* lamp = dynamic_cast<Lumiere*>(all.get()); lamp && (other & ~mine & Records::Light)) {
    const auto& row = static_cast<const Lumiere&>(theirs);
    lamp->Type = row.Type;
    lamp->Intensity = row.Intensity;
    lamp->Color = row.Color;
    lamp->Distance = row.Distance;
    lamp->Angle = row.Angle;
  }
  Records::SetPose(*all, pose);  // its figures depend on what lamp it is
  // With no members left, an empty string is stored instead of a written empty object.
  all->SetRecordProps(settings->empty() ? "" : QueltBlob::Write(*settings));
  return all;
}
