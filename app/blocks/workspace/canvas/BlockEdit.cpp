#include "app/blocks/workspace/canvas/BlockEdit.h"

#include "app/blocks/workspace/canvas/Workspace.h"

UndoRedoManager& UndoRedoManager::Instance() {
  static PerRun<UndoRedoManager> instance;
  return *instance;
}

void UndoRedoManager::Record(Step back) {
  if (back.empty()) return;
  if (undo_.size() >= MaxHistorySize) undo_.erase(undo_.begin());
  undo_.push_back(std::move(back));
  redo_.clear();
}

void UndoRedoManager::Clear() {
  undo_.clear();
  redo_.clear();
}

// Steps of which nothing fits any more are passed over.
void UndoRedoManager::Go(std::vector<Step>& from, std::vector<Step>& to) {
  if (!Workspace::Instance || !Workspace::MayEdit()) return;
  while (!from.empty()) {
    Step step = std::move(from.back());
    from.pop_back();
    Step back = Workspace::Instance->Carry(step);
    if (back.empty()) continue;
    to.push_back(std::move(back));
    return;
  }
}
