/*
 * Copies, pastes, duplicates and deletes what the session has selected, and says so in toasts. The
 * clipboard keeps ids and offsets, not the things themselves; pasting and duplicating turn the
 * offsets into places again and hand them to one coroutine, which clones what still exists under
 * those ids and selects the clones. Cloning and deletion take several frames, so callers do not
 * wait for them, and the tasks check again what is alive afterwards.
 */
#include "app/making/editing/EditActions.h"

#include "app/interface/notices/QueltToasts.h"
#include "app/making/editing/QueltEditRecorder.h"
#include "app/making/editing/QueltEditTarget.h"
#include "app/making/editing/handles/EditTool.h"
#include "app/making/editing/state/EditLog.h"
#include "app/people/players/PlayerNetworkSetup.h"
#include "app/space/elements/RuntimeMadeObject.h"
#include "engine/scene/Clock.h"
#include "engine/scene/Waits.h"

namespace Quelt::Editing {

using UI::QueltToasts, UI::ToastKind;

// ---- what was copied

size_t EditClipboard::Copy(std::span<const Ref<IEditTarget>> targets) {
  entries_.clear();
  for (const Ref<IEditTarget>& target : targets) {
    // A second building around the first one is no use to anybody.
    if (!IEditTarget::Lives(target) || target->IsSurroundings() || target->Id().empty()) continue;
    EditPose pose = target->Pose();
    // The first target that is kept, not the first one given, becomes the anchor, so its own
    // offset is zero. Things at x = 2 and x = 5 are stored as 0 and 3, and Resolve with x = 10
    // gives 10 and 13.
    if (entries_.empty()) anchor_ = pose.Position;
    pose.Position = pose.Position - anchor_;
    entries_.push_back({target->Id(), pose});
  }
  return entries_.size();
}

std::vector<EditClipboard::Entry> EditClipboard::Resolve(Vector3 at) const {
  std::vector<Entry> resolved = entries_;
  for (Entry& entry : resolved) entry.relative.Position += at;
  return resolved;
}

// ---- copying

void EditActions::Copy() {
  if (const size_t count = clipboard_.Copy(Session->Selections()))
    QueltToasts::ShowKeyWith(EditLocalizationKeys::Copied, ToastKind::Info, {static_cast<int>(count)});
}

void EditActions::Duplicate() {
  // Resolving to the anchor gives each position back as it was copied. The clipboard now holds
  // these things, so a later Paste places them again.
  if (clipboard_.Copy(Session->Selections())) Place(clipboard_.Resolve(clipboard_.Anchor())).Forget();
}

void EditActions::Paste() {
  if (clipboard_.Entries().empty()) return;
  const IEditTarget* leading = Session->Selection();
  const auto* person = PlayerNetworkSetup::Instance.Get();
  // If what was copied is still selected, each copy goes where its original is.
  const std::vector<EditClipboard::Entry>& copied = clipboard_.Entries();
  // The anchor belongs to the first entry. With originals at 2 and 5 and the second one leading,
  // using its own position would shift both copies by 3. If the first is gone, the person's
  // position serves instead.
  if (leading && std::ranges::find(copied, leading->Id(), &EditClipboard::Entry::id) != copied.end())
    leading = QueltEditTarget::Find(copied.front().id);
  const Vector3 at = leading && leading->IsAlive() ? leading->Pose().Position
                     : person                      ? person->node().position()
                                                   : Vector3{};
  Place(clipboard_.Resolve(at)).Forget();
}

// All of them at once, as they are now, and as one thing to undo. Then they are selected, so that one moves them
// together.
Task<> EditActions::Place(std::vector<EditClipboard::Entry> entries) {
  const QueltRestoring coming;  // who undoes it at once means these
  std::optional<QueltEditRecorder::Together> together(std::in_place);
  std::vector<Task<Ref<Node>>> copies;
  bool inPlace = false;  // where nobody sees that there are two
  for (const EditClipboard::Entry& entry : entries) {
    QueltEditTarget* source = QueltEditTarget::Find(entry.id);
    if (!source) continue;
    // Measured against where the source is now, so a paste that lands within a centimetre of its
    // original gets the toast too.
    inPlace = inPlace || Distance(entry.relative.Position, source->Pose().Position) < 0.01f;
    copies.push_back(source->element().CloneObjectAt(entry.relative.Position));
  }
  if (copies.empty()) QueltToasts::ShowKey("edit.clipboard.gone", ToastKind::Warning);
  std::vector<Ref<IEditTarget>> all;
  for (const Task<Ref<Node>>& copy : copies) {
    try {
      const Ref<Node> made = co_await copy;
      if (auto* target = made ? made->Get<QueltEditTarget>() : nullptr) all.emplace_back(target);
    } catch (const Cancelled&) {
      // Cancelling ends the whole coroutine, while an ordinary failure costs only its own copy.
      throw;
    } catch (const std::exception& error) {
      EditLog::Warn(EditLogChannel::Ui, std::string("A copy could not be placed: ") + error.what());
    }
  }
  // Ends the group once the clones have answered, before the waits below; `coming` lives on until
  // the coroutine returns.
  together.reset();
  if (all.empty() || !Session || !Session->IsEditing()) co_return;
  if (inPlace)
    QueltToasts::ShowKeyWith(EditLocalizationKeys::Duplicated, ToastKind::Info, {static_cast<int>(all.size())});
  Session->Deselect();
  for (const Ref<IEditTarget>& one : all) Session->ToggleSelect(one.Get(), Clock::RealTime());
  // A copy that is destroyed meanwhile no longer counts as alive, so its wait ends too.
  for (const Ref<IEditTarget>& one : all) {  // until the room has told what they are, and there is an entry for undo
    while (IEditTarget::Lives(one) && !QueltKeptObject::Of(*one->node().Get<RuntimeMadeObject>())) co_await NextFrame();
  }
  co_await NextFrame();
}

// ---- deleting

void EditActions::Delete() {
  std::vector<Ref<RuntimeMadeObject>> all;
  for (const Ref<IEditTarget>& target : Session->Selections()) {
    if (!IEditTarget::Lives(target) || target->IsSurroundings()) continue;
    if (auto* element = target->node().Get<RuntimeMadeObject>()) all.emplace_back(element);
  }
  if (all.empty()) return;
  Session->Deselect();
  Delete(std::move(all));
}

void EditActions::Delete(std::vector<Ref<RuntimeMadeObject>> elements) {
  for (const Ref<RuntimeMadeObject>& element : elements) {
    if (element) element->OnClickDelete();
  }
  SayWhatWent(std::move(elements)).Forget();
}

Task<> EditActions::SayWhatWent(std::vector<Ref<RuntimeMadeObject>> elements) {
  const auto going = [](const auto& element) { return element && element->beingDeleted; };
  while (std::ranges::any_of(elements, going)) co_await NextFrame();
  // A reference that is still set after the waits means that its element survived. One survivor
  // among many is enough for the warning instead of the message about deletion.
  const bool kept = std::ranges::any_of(elements, [](const auto& element) { return bool(element); });
  if (kept) co_return QueltToasts::ShowKey(EditLocalizationKeys::NotYours, ToastKind::Warning);
  QueltToasts::ShowQuiet(UI::QueltLoc::Get("feedback.deleted"), "delete", 2);
}

// ---- failures

void EditActions::Run(std::string_view action, const std::function<void()>& handler) {
  try {
    handler();
  } catch (const std::exception& error) {
    EditLog::Fail(EditLogChannel::Ui, "Edit action '" + std::string(action) + "' failed.", error);
  }
}

}  // namespace Quelt::Editing
