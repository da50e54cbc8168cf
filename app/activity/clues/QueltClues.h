#pragma once
#include "app/activity/clues/ClueDef.h"
#include "app/making/documents/QueltLibraryStore.h"
#include "app/making/documents/QueltLibraryUsage.h"
#include "base/PerRun.h"

namespace Quelt::Creator {

// Where somebody looks for clues. While people play, on every device: in the scene, and in the documents that it uses.
struct ClueScope {
  QueltLibraryUsage::Uses uses;  // "items:i_7g3k"
  bool library = false;          // also in all that the creator here could put into the scene
  std::vector<std::string> Documents(std::string_view kind) const;  // used ones: "i_7g3k", or "i_7g3k@3"
};

// What offers clues: a kind of thing in the space, or of document. Each feature registers its own.
class IClueSource : public Object {
 public:
  virtual std::vector<SceneClue> Clues(const ClueScope& scope) const = 0;
  // Reads the documents that the scene uses and this device doesn't know yet.
  virtual Task<> Load(ClueScope scope) { co_return; }
};

// Knows all clues of a space, and what a clue is from its id.
//
//   QueltClues::Register(Make<CardClues>());
//   if (auto clue = QueltClues::Find("knife")) ...
//   for (const SceneClue& clue : QueltClues::All(QueltClues::Editing)) ...   // to choose one of them
class QueltClues {
 public:
  enum Reach { Playing, Editing };  // see ClueScope
  static void Register(Own<IClueSource> source);
  static std::vector<SceneClue> All(Reach reach = Playing);  // one for each id, by their titles
  static std::optional<SceneClue> Find(std::string_view id);
  static Task<std::optional<SceneClue>> Search(std::string id);  // also in documents that have to be read first
  static Task<> Load();                                          // reads all documents in which clues may stand
  static void Met(SceneClue clue);       // found, or given by somebody: it stays known when its place is gone
  static int Uses(std::string_view id);  // how many places have a clue of this id

  static std::string Slug(std::string_view words);    // "Éclat du Soleil!": "eclat_du_soleil"
  static std::string FreeId(std::string_view words);  // "eclat_du_soleil_k3f0": nobody else makes the same one
  static bool IsMadeFrom(std::string_view id, std::string_view words);  // by FreeId
  // The clue of a section in a document: its words.
  static ClueDef OfDocument(std::string_view document, std::string_view block, std::string_view name,
                            std::string_view words);
};

// The clues in library documents of one kind:
//
//   QueltClues::Register(LibraryClues<ItemDef>::In(QueltItems::Library(), &CluesOfItem));
template <class T>
class LibraryClues final : public IClueSource {
 public:
  using List = std::vector<SceneClue> (*)(const T& document);
  using More = std::vector<std::string> (*)();  // ids of documents that things in the scene name
  static Own<IClueSource> In(QueltLibraryStore<T>& store, List list, More more = nullptr) {
    return Make<LibraryClues>(store, list, more);
  }
  LibraryClues(QueltLibraryStore<T>& store, List list, More more) : store_(store), list_(list), more_(more) {}

  std::vector<SceneClue> Clues(const ClueScope& scope) const override {
    std::vector<SceneClue> all;
    std::vector<std::string> read;
    auto add = [&](const T& document) {
      if (std::ranges::find(read, document.id) != read.end()) return;
      read.push_back(document.id);
      std::ranges::move(list_(document), std::back_inserter(all));
    };
    for (const std::string& id : Used(scope)) {
      if (const std::shared_ptr<const T> document = store_->Known(id)) add(*document);
    }
    if (scope.library) {
      for (const T& document : store_->Mine()) add(document);
    }
    return all;
  }
  Task<> Load(ClueScope scope) override {
    const Ref<QueltLibraryStore<T>> store = store_;
    for (const std::string& id : Used(scope)) {
      if (store) co_await store->Resolve(id);
    }
  }

 private:
  std::vector<std::string> Used(const ClueScope& scope) const {
    std::vector<std::string> used = scope.Documents(store_->Kind());
    if (more_) std::ranges::move(more_(), std::back_inserter(used));
    return used;
  }
  Ref<QueltLibraryStore<T>> store_;
  List list_;
  More more_;
};

}  // namespace Quelt::Creator
