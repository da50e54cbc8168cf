#pragma once
#include "app/making/documents/LibraryStore.h"

namespace Quelt::Creator {

// The documents of a kind, with the type that the feature gave them. It keeps them in step with the backend and the
// other devices; see LibraryStore and LibrarySaver for how.
//
//   QueltLibraryStore<QuizDef> quizzes("quizzes", &HeaderOf, &NameAsCopy);
//   quizzes.Listen();                                          // once
//   for (const QuizDef& quiz : quizzes.Here()) ...             // those that were read; the first call has them read
//   co_await quizzes.LoadMine();                               // for who needs all of them
//   auto saved = co_await quizzes.Save(changed);               // saved.reply.ok; saved.document is as it is kept now
template <std::derived_from<ILibraryDoc> T>
class QueltLibraryStore final : public LibraryStore {
 public:
  using Typed = std::shared_ptr<const T>;
  using FromContent = std::function<Reading<T>(const Json& content)>;
  QueltLibraryStore(
      std::string kind, LibraryHeader (*header)(const T&), void (*nameCopy)(T&),
      FromContent fromContent = [](const Json& content) { return Record::Read<T>(content); })
      : LibraryStore({std::move(kind),
                      [fromContent = std::move(fromContent)](const Json& content) {
                        Reading<T> read = fromContent(content);
                        return read ? Reading<LibrarySort::Draft>(std::make_shared<T>(*std::move(read)))
                                    : Reading<LibrarySort::Draft>::Failed(std::move(read.why));
                      },
                      [](const ILibraryDoc& document) { return Record::ToTree(static_cast<const T&>(document)); },
                      [header](const ILibraryDoc& document) { return header(static_cast<const T&>(document)); },
                      [nameCopy](ILibraryDoc& document) { nameCopy(static_cast<T&>(document)); }}) {}

  auto Mine() {  // those that were edited last come first; good until the list changes
    return std::views::transform(LibraryStore::Mine(),
                                 [](const Document& document) -> const T& { return static_cast<const T&>(*document); });
  }
  // One's own, and then those of others that the open scene names: for all that offers or names documents.
  auto Here() {
    return std::views::transform(LibraryStore::Here(),
                                 [](const Document& document) -> const T& { return static_cast<const T&>(*document); });
  }
  // Of whomever it is; or that it is being read, or was deleted.
  std::string NameOf(const std::string& id) {
    const Typed known = Known(id);
    return known ? known->Name() : NameOfMissing(id);
  }
  Typed FindHere(const std::string& id) {  // whosever it is; the first call has it read
    const Typed known = Known(id);
    if (!known) ReadOnce(id);
    return known;
  }
  Typed FindMine(std::string_view id) {  // has them read, too
    LoadMine().Forget();
    return As(Find(id));
  }
  Typed Known(const std::string& id) const {  // without asking anybody
    Typed mine = As(Find(id));
    return mine ? mine : As(Cached(id));
  }
  // "q_7g3k", or of a certain version "q_7g3k@3". None when it can't be had; the next call asks again.
  Task<Typed> Resolve(std::string reference) { return Cast(Read(std::move(reference))); }

  struct Made {
    Typed document;  // none if it failed
    Reply reply;
  };
  Task<Made> Create(T document) { return Cast(Add(std::make_shared<T>(std::move(document)))); }
  struct Saved {
    Reply reply;
    Typed document;       // as it is kept now
    bool beside = false;  // somebody else had changed it: this is a new one with what was written here
  };
  // Ends when the text, or a later one of the same document, is kept or refused for good. While nobody answers it stays
  // on this device and is tried again.
  Task<Saved> Save(T document) { return Cast(Keep(std::make_shared<T>(std::move(document)))); }

 private:
  static Typed As(const Document& document) { return std::static_pointer_cast<const T>(document); }
  static Task<Typed> Cast(Task<Document> coming) { co_return As(co_await std::move(coming)); }
  static Task<Made> Cast(Task<LibraryStore::Made> coming) {
    LibraryStore::Made made = co_await std::move(coming);
    co_return Made{As(made.document), std::move(made.reply)};
  }
  static Task<Saved> Cast(Task<LibraryStore::Saved> coming) {
    LibraryStore::Saved saved = co_await std::move(coming);
    co_return Saved{std::move(saved.reply), As(saved.document), saved.beside};
  }
};

}  // namespace Quelt::Creator
