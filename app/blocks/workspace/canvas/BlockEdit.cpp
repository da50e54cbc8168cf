/*
 * Keeps, for each page, the steps that undo and redo the person's own edits. Keep stamps what
 * Record brings with the counter now_, and NoteOthers stamps what came from others with the same
 * one, so Go can tell by comparing numbers whether a step is older than somebody else's change.
 * Undo and Redo are one walk in opposite directions: what Carry gives back becomes the entry of
 * the other list.
 */
#include "app/blocks/workspace/canvas/BlockEdit.h"

#include "app/blocks/pages/ProjectRepository.h"
#include "app/blocks/workspace/canvas/Workspace.h"

namespace {

constexpr std::string_view Place = "place", Locked = "locked", Comment = "comment";

std::string PartOf(const std::string& guid, std::string_view part) { return guid + "/" + std::string(part); }

}  // namespace

UndoRedoManager& UndoRedoManager::Instance() {
  static PerRun<UndoRedoManager> instance;
  return *instance;
}

// The history is made on first use, even from CanUndo, which is why pages_ is mutable.
UndoRedoManager::History& UndoRedoManager::Open() const { return pages_[PageOpenRegistry::OpenPageId()]; }

void UndoRedoManager::Record(Step back) {
  if (!back.empty()) Keep({.step = std::move(back)});
}

void UndoRedoManager::Record(Action<> back, Action<> again) {
  Keep({.deed = std::move(back), .opposite = std::move(again)});
  if (Workspace::Instance) Workspace::Instance->changed();  // no block did, and the buttons follow that
}

void UndoRedoManager::Keep(Recorded done) {
  History& history = Open();
  // At 50 entries the oldest goes first.
  if (history.undo.size() >= MaxHistorySize) history.undo.erase(history.undo.begin());
  done.at = ++now_;
  history.undo.push_back(std::move(done));
  history.redo.clear();
}

void UndoRedoManager::Undo() { Go(&History::undo, &History::redo); }
void UndoRedoManager::Redo() { Go(&History::redo, &History::undo); }

// Steps of which nothing fits any more are passed over.
void UndoRedoManager::Go(std::vector<Recorded> History::* from, std::vector<Recorded> History::* to) {
  if (!Workspace::Instance || !Workspace::MayEdit()) return;
  History& history = Open();
  while (!(history.*from).empty()) {
    // Taken out before it is tried: a step that doesn't fit is then gone from both lists.
    Recorded last = std::move((history.*from).back());
    (history.*from).pop_back();
    if (last.deed) {
      last.deed();
      (history.*to).push_back({.at = ++now_, .deed = last.opposite, .opposite = last.deed});
      return Workspace::Instance->changed();
    }
    // One edit that others have overtaken drops the whole step, not just that edit.
    if (std::ranges::any_of(last.step, [&](const BlockEdit& edit) { return IsTheirs(history, edit, last.at); }))
      continue;
    Step back = Workspace::Instance->Carry(last.step);
    if (back.empty()) continue;
    (history.*to).push_back({.step = std::move(back), .at = ++now_});
    return;
  }
}

void UndoRedoManager::NoteOthers(const BatchPayload& edits) {
  auto page = pages_.find(edits.PageId);
  if (page == pages_.end()) return;
  ++now_;
  auto note = [&](const auto& list, auto part) {
    // Each edit leaves two marks, for the block and for its part. If someone sets "text" of b7 at
    // 12, then b7 and b7/text become 12: own steps from 9 that set this text or delete b7 are
    // dropped, but one that moves b7 still works.
    for (const auto& edit : list) page->second.others[edit.BlockGuid] = page->second.others[part(edit)] = now_;
  };
  auto place = [](const auto& edit) { return PartOf(edit.BlockGuid, Place); };
  note(edits.BlockCreates, place);
  note(edits.BlockMoves, place);
  note(edits.ParamChanges, [](const auto& edit) { return PartOf(edit.BlockGuid, edit.ParamKey); });
  note(edits.BlockLocks, [](const auto& edit) { return PartOf(edit.BlockGuid, Locked); });
  note(edits.CommentChanges, [](const auto& edit) { return PartOf(edit.BlockGuid, Comment); });
}

bool UndoRedoManager::IsTheirs(const History& history, const BlockEdit& edit, int64_t since) {
  auto changed = [&](const std::string& what) {
    auto found = history.others.find(what);
    return found != history.others.end() && found->second > since;
  };
  switch (edit.kind) {
    case BlockEdit::Create: return false;
    case BlockEdit::Move: return changed(PartOf(edit.first, Place));
    case BlockEdit::Value: return changed(PartOf(edit.first, edit.socket));
    case BlockEdit::Lock: return changed(PartOf(edit.first, Locked));
    case BlockEdit::Comment: return changed(PartOf(edit.first, Comment));
    case BlockEdit::Delete: break;
  }
  // With a block goes all that stands in it.
  bool theirs = false;
  // Each nested guid is looked up too, so a block that others put or changed inside keeps the
  // outer one from being deleted.
  for (const Own<BlockView>& head : Workspace::Instance->Between(edit.first, edit.last))
    head->Each([&](const BlockView& block) { theirs = theirs || changed(block.Guid); });
  return theirs;
}
