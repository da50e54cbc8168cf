#pragma once
#include "app/activity/lines/DialogueDef.h"
#include "app/making/documents/QueltLibraryStore.h"

namespace Quelt::Creator {

// The dialogues of whoever is signed in, and others by their ids.
class DialogueLibrary {
 public:
  using Store = QueltLibraryStore<DialogueDef>;
  using Typed = Store::Typed;

  static Store& Library();
  static auto Mine() { return Library().Mine(); }  // those that were edited last come first
  static auto Here() { return Library().Here(); }  // and those of others that the scene names
  static bool MineRead() { return Library().MineRead(); }
  static Task<> LoadMine(bool again = false) { return Library().LoadMine(again); }
  static Typed FindMine(std::string_view id) { return Library().FindMine(id); }
  // Finds a dialogue by its id, name for scripts or title, else as Resolve does. None if there is no such dialogue.
  static Task<Typed> Find(std::string nameOrId);
  static Task<Typed> Resolve(std::string reference) { return Library().Resolve(std::move(reference)); }  // "d_7g@3"

  static Task<Store::Made> Duplicate(DialogueDef dialogue);
  // One line and an end. Nothing is stored.
  static DialogueDef Blank(std::string_view title, std::string_view language);

  static LibraryHeader Header(const DialogueDef& dialogue);
  static void NameAsCopy(DialogueDef& dialogue);
  static void Boot();
};

}  // namespace Quelt::Creator
