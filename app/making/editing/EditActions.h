#pragma once
#include "app/making/editing/EditSession.h"
#include "base/Task.h"

class RuntimeMadeObject;

namespace Quelt::Editing {

// Things that were copied: which, and where they stood to the first of them.
class EditClipboard {
 public:
  struct Entry {
    std::string id;
    EditPose relative;
  };
  size_t Copy(std::span<const Ref<IEditTarget>> targets);  // in place of what was there; says how many
  std::vector<Entry> Resolve(Vector3 at) const;            // where they go, the first one to `at`
  const std::vector<Entry>& Entries() const { return entries_; }
  Vector3 Anchor() const { return anchor_; }  // where the first one was

 private:
  std::vector<Entry> entries_;
  Vector3 anchor_;
};

// What keys and chips do with all that is selected.
class EditActions final : public Component {
 public:
  Ref<EditSession> Session;
  void Copy();
  void Paste();      // where the selected thing is, or else where the person stands
  void Duplicate();  // each in its own place
  void Delete();
  // For everybody in the room, as one thing to undo. Says what came of it: somebody may hold some of them.
  static void Delete(std::vector<Ref<RuntimeMadeObject>> elements);
  // An error in the handler is logged and stops nothing else.
  static void Run(std::string_view action, const std::function<void()>& handler);

 private:
  static Task<> SayWhatWent(std::vector<Ref<RuntimeMadeObject>> elements);
  Task<> Place(std::vector<EditClipboard::Entry> entries);
  EditClipboard clipboard_;
};

}  // namespace Quelt::Editing
