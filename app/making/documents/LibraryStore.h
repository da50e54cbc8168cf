#pragma once
#include "app/making/documents/LibrarySaver.h"

class RoomPlayer;

namespace Quelt::Creator {

// The documents of one kind that belong to whoever is signed in, and those of others that are needed here.
// QueltLibraryStore gives them their type.
class LibraryStore : public Object {
 public:
  using Document = LibrarySort::Document;
  using Reply = QueltCreatorApi::Reply;
  using Saved = LibrarySaver::Saved;
  using State = LibrarySaver::State;

  // To changes on the other devices of the room. They come as the notice "quizzes.changed", unless the kind names
  // another. With each room that one enters, what earlier runs could not save is sent again.
  void Listen(std::string notice = {});
  const std::string& Kind() const { return sort_->kind; }
  const std::string& ChangedNotice() const { return notice_; }

  // Reads the list unless that was done, or is under way; `again` in any case. While nobody answers it goes on asking,
  // and the list stays as it is.
  Task<> LoadMine(bool again = false);
  bool MineRead() const { return mineRead_; }
  bool MineFailing() const { return failing_; }  // nobody answers at the moment
  Task<> LoadHere();                             // the same, and what the open scene names of others
  // Somebody has deleted it. Reads it if that isn't known yet; `MineChanged` says so once it is.
  bool IsGone(const std::string& id);
  std::string WhoTold(const std::string& id) const;  // of its last change, if that was a colleague; else empty

  Task<Reply> Delete(std::string id);
  Task<Json> Usage(std::string id);           // a list, or a null when it can't be had
  Task<std::string> OwnerOf(std::string id);  // their name
  State SavingOf(const std::string& id) const { return saver_->Of(id); }
  void Reset();

  Event<> MineChanged;
  Event<const std::string&> Changed;        // somebody saved this document
  Event<const std::string&> SavingChanged;  // SavingOf says how it stands

 protected:
  explicit LibraryStore(LibrarySort sort);
  // One's own documents, as far as they are here. The first call has them read; `MineChanged` says when there are more.
  const std::vector<Document>& Mine() {
    LoadMine().Forget();
    return mine_;
  }
  // One's own, and then those of others that the open scene names. `MineChanged` says when there are more.
  std::vector<Document> Here();
  void ReadOnce(const std::string& id);
  std::string NameOfMissing(const std::string& id);  // "was deleted", or that it is being read
  Document Find(std::string_view id) const;          // among one's own
  Document Cached(const std::string& id) const;
  Task<Document> Read(std::string reference);
  struct Made {
    Document document;  // none if it failed
    Reply reply;
  };
  Task<Made> Add(LibrarySort::Draft document);
  Task<Saved> Keep(LibrarySort::Draft document) { return saver_->Save(std::move(document)); }

 private:
  using Documents = std::vector<Document>;
  void SendLeft();
  Task<> ReadMine();
  std::vector<std::string> NamedHere() const;  // by the open scene
  Task<> ReadOther(std::string id);
  Task<std::optional<Documents>> ReadAll();
  Task<> ShowFirst(Task<std::optional<Documents>> batch);
  Task<std::optional<Documents>> ReadBatch(std::vector<std::string> ids);
  Task<Document> ReadOne(std::string id, std::string version);
  Task<> Refresh(std::string id, bool refused = false);  // refused: what the list has of it isn't kept
  Task<> TakeOver(std::string id);
  void Put(Document document);
  void Take(Document document);  // the same, or into what is known of others'
  void ListChanged();
  void OnKept(const Saved& saved, const std::string& id);
  void OnNotice(RoomPlayer* by, const std::string& id);

  std::shared_ptr<const LibrarySort> sort_;
  Own<LibrarySaver> saver_;
  Documents mine_;
  struct Other {
    Task<Document> reading;
    Document known = nullptr;  // as it was in an earlier room
    bool isOld = false;        // so it has to be read again
  };
  std::map<std::string, Other> cache_;          // by reference
  std::map<std::string, double> asked_, gone_;  // others', by id: when they were last read for a list, or not found
  std::map<std::string, LocText> titles_;       // of what was saved here
  std::map<std::string, std::string> told_;     // by whom others' last changes were, by id
  Task<> loading_;
  std::string user_, notice_;
  bool mineRead_ = false, failing_ = false;
  int run_ = 0, changes_ = 0;  // changes: of which documents there are, made here
};

}  // namespace Quelt::Creator
