#pragma once
#include <set>

#include "app/making/documents/LibrarySort.h"
#include "base/Event.h"
#include "base/PerRun.h"

namespace Quelt::Creator {

// Brings what people write in documents of one kind to the backend, one save at a time for each document. Until that is
// answered, it is kept on this device too, also when the program ends. What somebody else wrote meanwhile is never
// overwritten: then this becomes a document of its own.
class LibrarySaver final : public Object {
 public:
  using Document = LibrarySort::Document;
  enum class State { Done, Sending, Waiting };  // waiting: nobody answers, it is tried again
  struct Saved {
    QueltCreatorApi::Reply reply;
    Document document;    // as it is kept now
    bool beside = false;  // it is a new one, beside the one that was meant
  };

  explicit LibrarySaver(std::shared_ptr<const LibrarySort> sort);
  // Done when this text, or a later one of the same document, is kept or refused for good.
  Task<Saved> Save(LibrarySort::Draft document);
  State Of(const std::string& id) const;
  Document Unsaved(const std::string& id) const;  // none if all of it is saved
  std::vector<Document> AllUnsaved() const;
  bool HasLeft() const;                // something unsaved, also of earlier runs
  void Resume();                       // sends that
  void Forget(const std::string& id);  // the document is deleted
  void Stop();                         // somebody else signs in: what is unsaved stays on this device

  Event<const std::string&> Changed;             // the state of a document
  Event<const Saved&, const std::string&> Kept;  // with the id under which it was known before

 private:
  struct Writing {
    LibrarySort::Draft wanted;   // the latest text
    int version = 0;             // of the backend, on which the next save stands
    std::set<std::string> sent;  // digests of what was sent without an answer
    State state = State::Sending;
    bool beside = false;
    TaskSource<Saved> answered;
  };
  enum class Outcome { Saved, Again, Lost, Conflict, Refused };
  struct Step;
  Task<> Write(std::string id);
  Task<Outcome> Send(std::string id, std::shared_ptr<Step> step);
  Task<> KeepBeside(std::string id, std::shared_ptr<Step> step);
  Writing* Find(const std::string& id);
  // A person's texts are never sent in the name of the next one who signs in on this device.
  bool IsWriterHere() const { return user_ == LibrarySort::Who(); }
  void SetState(const std::string& id, State state);
  void Finish(const std::string& id, Saved saved);
  std::string Place(const std::string& id = {}) const;
  void KeepHere(const std::string& id, const Writing& writing) const;

  // The places of texts that wait for the backend, while this device has no room for them either.
  static inline PerRun<std::set<std::string>> nowhere_;
  static Task<bool> WaitForBackend();

  std::shared_ptr<const LibrarySort> sort_;
  std::map<std::string, Writing> writing_;
  struct Moved {
    int version;  // who still writes on this one or an earlier one writes in the copy
    std::string id;
  };
  std::map<std::string, Moved> moved_;  // what became a document of its own, by the id it had
  std::string user_ = LibrarySort::Who();
  int run_ = 0;
};

}  // namespace Quelt::Creator
