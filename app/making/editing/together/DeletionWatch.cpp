/*
 * Watches the element, or the entry in one of its blocks, that an open window shows. On stores
 * what is shown and how to close the window, and Find keeps a copy of the block as last seen. When
 * a change makes it vanish, Hear uses that copy to name it and to offer to put it back, then
 * closes the window. HearGoing speaks up earlier, while a whole element can still be captured, and
 * sets said_ so that Hear doesn't tell it twice.
 */
#include "app/making/editing/together/DeletionWatch.h"

#include "app/interface/kit/LocText.h"
#include "app/interface/notices/QueltToasts.h"
#include "app/interface/panels/CreatorModal.h"
#include "app/making/editing/QueltRecordCommands.h"
#include "app/making/panels/ObjectKind.h"
#include "app/network/hub/QueltCreatorNet.h"
#include "app/space/elements/QueltRecords.h"
#include "base/data/Merge.h"

namespace Quelt::Creator {

using Net = QueltCreatorNet;
using UI::QueltLoc;

namespace {

// Searches depth first, through objects and arrays alike. The result points into the tree, so it
// lasts only as long as the tree does.
const Json* EntryIn(const Json& tree, const std::string& id) {
  if (tree.is_object() && TextOf(tree, "id") == id) return &tree;
  if (!tree.is_structured()) return nullptr;
  for (const Json& part : tree) {
    if (const Json* found = EntryIn(part, id)) return found;
  }
  return nullptr;
}

// The first member with words in it wins, in this order. One that can't be read is passed over.
std::string NameIn(const Json& entry) {
  for (const char* member : {"name", "title", "text", "over"}) {
    const Reading<LocText> words = Record::Read<LocText>(PartOf(entry, member));
    if (words && !words->IsEmpty()) return words->Get();
  }
  return {};
}

std::string WhoTold(const RuntimeMadeObject& element) {
  const RoomPlayer* player = Net::WhoIs(element.toldBy);
  return player ? Net::NameOf(player) : "";
}

// An entry that somebody has taken out of a block, where it stood.
Action<> PutsBack(const RuntimeMadeObject& element, const std::string& kind, const Json& before, const Json& now,
                  const std::string& entry) {
  // Compared from now back to before, so a removed entry appears as a change with nothing before
  // it and the entry in what comes after.
  for (Merge::Change& change : Merge::Between(now, before)) {
    if (!change.before.is_null() || !EntryIn(change.after, entry)) continue;
    return Action<>([id = element.objectApiID, kind, change = std::move(change)] {
      // Looked up by id when the button is pressed, because the element may be gone by then.
      RuntimeMadeObject* live = QueltKeptObject::Find(id);
      if (!live) return;
      // Read afresh, so that the change goes into the block as it is at that moment, and later
      // work of others is not overwritten by the old copy.
      Json block = QueltRecords::Read(*live, kind).value_or(Json::object());
      Merge::Put(block, change);
      QueltRecords::Write(*live, kind, std::move(block));
    });
  }
  return {};
}

}  // namespace

void DeletionWatch::Say(const std::string& who, const std::string& what, Action<> bringBack) {
  const std::string words =
      who.empty() ? QueltLoc::Get("edit.deleted", {what}) : QueltLoc::Get("edit.deleted.by", {who, what});
  // Without an action there is only a warning and no button.
  if (!bringBack) return UI::QueltToasts::Show(words, UI::ToastKind::Warning);
  constexpr float Seconds = 15;
  UI::QueltToasts::ShowAction(words, "warning", QueltLoc::Get("edit.deleted.back"), std::move(bringBack), Seconds);
}

void DeletionWatch::Say(const RuntimeMadeObject& changed, const std::string& what, Action<> bringBack) {
  Say(WhoTold(changed), what, std::move(bringBack));
}

void DeletionWatch::SayGoing(const RuntimeMadeObject& thing) {
  std::vector<QueltKeptObject> kept;
  for (const RuntimeMadeObject* one : thing.node().AllBelow<RuntimeMadeObject>()) {
    if (std::optional<QueltKeptObject> record = QueltKeptObject::Of(*one)) kept.push_back(*std::move(record));
  }
  // The command describes a deletion that happens elsewhere, so it is never run here, only undone.
  // The action holds on to it until it is pressed.
  const auto deletion = Make<QueltExistenceCommand>(QueltExistenceCommand::Did::Deleted, std::move(kept));
  Say(thing, NameOf(thing), Action<>([deletion] { deletion->Undo(); }));
}

void DeletionWatch::On(const Node& window, Part shown, Action<> close) {
  // There is one watch for each root canvas, so a later call replaces what an earlier one had set.
  auto& watch = Canvas::Of(window)->Root().node().Need<DeletionWatch>();
  watch.close_ = std::move(close);
  // Must be compared before shown_ is overwritten. For the same part wasThere_ stays, so that a
  // loss between two calls is still noticed.
  if (watch.shown_ != shown) watch.wasThere_ = false;
  watch.shown_ = std::move(shown);
  watch.said_ = false;
  if (watch.Find()) watch.wasThere_ = true;  // or its record is still on its way
}

void DeletionWatch::OnCreate() {
  QueltRecords::Changed->Listen(this, &DeletionWatch::Hear);
  RuntimeMadeObject::Going->Listen(this, &DeletionWatch::HearGoing);
}

// An empty element or entry in shown_ matches any. Success refreshes element_ and block_; failure
// leaves them alone, so that they still tell what was there last.
bool DeletionWatch::Find() {
  for (const RuntimeMadeObject* element : QueltRecords::All(shown_.kind)) {
    if (!shown_.element.empty() && element->objectApiID != shown_.element) continue;
    Json block = QueltRecords::Read(*element, shown_.kind).value_or(Json());
    if (!shown_.entry.empty() && !EntryIn(block, shown_.entry)) continue;
    element_ = element->objectApiID;
    block_ = std::move(block);
    return true;
  }
  return false;
}

void DeletionWatch::Hear(std::string_view kind, RuntimeMadeObject& element) {
  if (kind != shown_.kind || !IsOpen()) return;
  // Find runs first and the old value comes back, so only the step from there to not there goes
  // on. A record that has not come yet closes nothing.
  const bool was = std::exchange(wasThere_, Find());
  if (wasThere_ || !was) return;
  // Whoever has deleted it here knows that.
  if (element.toldBy != 0 && element.objectApiID == element_ && !said_) {
    // Taken from the copy, since the live block no longer has the entry.
    const Json* entry = EntryIn(block_, shown_.entry);
    const std::string name = entry ? NameIn(*entry) : "";
    const Json now = QueltRecords::Read(element, kind).value_or(Json());
    Say(element, name.empty() ? NameOf(element) : name, PutsBack(element, shown_.kind, block_, now, shown_.entry));
  }
  Close();
}

// It still stands, so that it can be kept. The window closes once it is gone.
void DeletionWatch::HearGoing(const RuntimeMadeObject& thing) {
  // The shown element may also go because something that it stands in is deleted, so the two are
  // compared by their nodes.
  const RuntimeMadeObject* element = wasThere_ && IsOpen() ? RuntimeMadeObject::WithId(element_) : nullptr;
  if (!element || !element->node().IsBelow(thing.node())) return;
  SayGoing(thing);
  said_ = true;
}

bool DeletionWatch::IsOpen() const {
  const auto* guard = node().Get<CreatorModalGuard>();
  return guard && guard->modal && guard->modal->IsShown();
}

void DeletionWatch::Close() {
  // A copy is called, so that close_ can be replaced while it runs.
  if (close_) return Action<>(close_)();
  // Relies on the guard that IsOpen has found in Hear.
  node().Get<CreatorModalGuard>()->modal->RaiseClosing();
}

}  // namespace Quelt::Creator
