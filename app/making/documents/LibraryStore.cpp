/*
 * Holds the documents of one kind for the lists and editors: one's own in mine_, others' and fixed
 * versions in cache_. LoadMine fills the first by way of ReadMine, ReadAll and ReadBatch, while
 * Read looks in both before it asks the backend. Texts on their way in the saver are laid over
 * what was read, and its events bring saved versions back through OnKept. Reset raises run_ when
 * another person signs in; coroutines compare it after a wait and drop what belongs to the
 * previous one. Changes are told to the room as notices, which arrive in OnNotice.
 */
#include "app/making/documents/LibraryStore.h"

#include "app/interface/kit/QueltLoc.h"
#include "app/interface/panels/CreatorLists.h"
#include "app/making/documents/QueltLibraryUsage.h"
#include "app/making/documents/QueltOrganizer.h"
#include "app/making/guidance/QueltSceneCheck.h"
#include "app/network/hub/QueltCreatorNet.h"
#include "base/Log.h"
#include "base/Random.h"
#include "base/Workers.h"
#include "engine/scene/Clock.h"
#include "engine/scene/Waits.h"

namespace Quelt::Creator {

namespace {

// Most is the larger limit with which a list without pages is asked for a second time.
constexpr size_t PageSize = 100, Most = 1000;  // documents in an answer
// Lost answers in a row, after which ReadBatch gives up.
constexpr int LoadAttempts = 3;
constexpr size_t BatchSize = 25;     // about as many as one sees at once
constexpr float LongestReload = 15;  // seconds
constexpr double LookAgain = 10;     // seconds after which a missing document is looked for again

void Unreadable(const std::string& kind, const std::string& id, const std::string& why) {
  Log::Warning("[QueltLibraryStore] Unreadable " + kind + " " + id + ": " + why);
}

}  // namespace

LibraryStore::LibraryStore(LibrarySort sort)
    : sort_(std::make_shared<LibrarySort>(std::move(sort))),
      saver_(Make<LibrarySaver>(sort_)),
      user_(LibrarySort::Who()),
      notice_(sort_->kind + ".changed") {
  saver_->Kept.Listen(this, &LibraryStore::OnKept);
  saver_->Changed.Listen(this, [this](const std::string& id) {
    // Lists show the text as soon as it is handed to the saver, not only once it is kept.
    if (Document unsaved = saver_->Unsaved(id)) Take(std::move(unsaved));
    SavingChanged(id);
  });
}

void LibraryStore::Listen(std::string notice) {
  if (!notice.empty()) notice_ = std::move(notice);
  QueltCreatorNet::OnNotice(notice_, this, &LibraryStore::OnNotice, &QueltCreatorNet::Anybody);
  QueltCreatorNet::InRoomChanged->Listen(this, [this](bool inRoom) {
    if (!inRoom) return;
    // Only those in a room hear of changes. Since then, others may have changed theirs, and also one's own.
    for (auto& [reference, other] : cache_) other.isOld = reference.find('@', 1) == reference.npos;
    // Documents that weren't found before may be asked for at once, without waiting out LookAgain.
    asked_.clear();
    if (!mine_.empty()) LoadMine(true).Forget();
    SendLeft();
  });
}

void LibraryStore::Reset() {
  ++run_;
  mine_.clear();
  cache_.clear();
  asked_.clear();
  gone_.clear();
  // Without a task, the next LoadMine resumes the saver for the new person and reads their list.
  loading_ = {};
  mineRead_ = failing_ = false;
  user_ = LibrarySort::Who();
  saver_->Stop();
}

void LibraryStore::SendLeft() {
  if (user_ != LibrarySort::Who()) Reset();
  // Loading does the sending, as LoadMine calls Resume. If a load was started before, that has
  // happened already.
  if (!loading_ && saver_->HasLeft()) LoadMine().Forget();
}

// ---- mine

LibraryStore::Document LibraryStore::Find(std::string_view id) const {
  auto found = std::ranges::find_if(mine_, [&](const Document& document) { return document->id == id; });
  return found == mine_.end() ? nullptr : *found;
}

void LibraryStore::Put(Document document) {
  auto found = std::ranges::find_if(mine_, [&](const Document& known) { return known->id == document->id; });
  // A new document goes to the front; a known one keeps its place, so that lists don't jump while
  // somebody writes.
  if (found == mine_.end())
    mine_.insert(mine_.begin(), std::move(document));
  else
    *found = std::move(document);
}

void LibraryStore::Take(Document document) {
  const auto other = cache_.find(document->id);
  // Somebody else's document that is edited here stays in the cache and doesn't turn up among
  // one's own. An id that neither place knows counts as one's own.
  if (Find(document->id) || other == cache_.end()) return Put(std::move(document));
  // Without a reading, Cached gives this text, and the next Read asks the backend anew.
  other->second = {.reading = {}, .known = std::move(document)};
}

// Pages that offer these documents have to be filled anew.
void LibraryStore::ListChanged() {
  ++*CreatorLists::documentsRead;
  MineChanged();
}

Task<> LibraryStore::LoadMine(bool again) {
  if (user_ != LibrarySort::Who()) Reset();
  // Before the list is read, so that ReadMine finds the texts left from earlier runs in
  // AllUnsaved.
  if (!loading_) saver_->Resume();
  // A read that is still running is shared, even if again is set; only a finished or failed one is
  // replaced.
  if (!loading_ || loading_.Failed() || (again && loading_.Done())) loading_ = ReadMine();
  return loading_;
}

Task<> LibraryStore::ReadMine() {
  const int run = run_;
  for (float pause = 1;; pause = std::min(pause * 2, LongestReload)) {
    // Add, Delete and a copy made by the saver raise changes_. If it differs after the wait, the
    // list read meanwhile is thrown away.
    const int changes = changes_;
    std::optional<Documents> read = co_await ReadAll();
    if (run != run_) co_return;
    if (read && changes != changes_) continue;  // one was made or deleted here, which that list may not know
    // The first failure is news, further ones aren't: listeners hear of it once, not after each
    // pause of 1, 2, 4, 8 and then 15 seconds.
    const bool failed = !read, news = failed != std::exchange(failing_, failed);
    if (read) {
      mine_ = std::move(*read);
      // The backend's list has the older texts of these, or lacks them altogether.
      for (Document& unsaved : saver_->AllUnsaved()) Put(std::move(unsaved));
      mineRead_ = true;
      ListChanged();
      co_return;
    }
    if (news) MineChanged();
    co_await RealSeconds(pause);
    if (run != run_) co_return;
  }
}

// None when nobody answers. The content comes while further pages are asked for, and only where it isn't here.
Task<std::optional<LibraryStore::Documents>> LibraryStore::ReadAll() {
  std::vector<std::string> order;
  std::map<std::string, Document> known;
  std::vector<Task<std::optional<Documents>>> batches;
  std::string before;
  size_t limit = PageSize;
  bool more = true;
  while (more) {
    const std::string from = before.empty() ? "" : "&before=" + before;
    const Reply reply =
        co_await QueltCreatorApi::Insist("Library/list/" + Kind() + "?limit=" + std::to_string(limit) + from);
    if (reply.Lost()) co_return std::nullopt;
    std::vector<std::string> wanted;
    const size_t listed = order.size();
    const bool plain = reply.data.is_array();  // the laboratory's kinds come as a list that has no pages
    const Json& items = plain ? reply.data : PartOf(reply.data, "items");
    for (const Json& item : items) {
      const std::string id = TextOf(item, "id");
      // The id is entered without a document at first. That also skips repeated ids, which come
      // when a plain list is asked for again with the larger limit.
      if (id.empty() || !known.try_emplace(id).second) continue;
      order.push_back(id);
      Document here = Find(id);
      // The same version with nothing unsaved is the same text, so it isn't fetched again.
      if (here && !saver_->Unsaved(id) && here->version == IntOf(item, "version"))
        known[id] = std::move(here);
      else
        wanted.push_back(id);
    }
    // 60 wanted documents make batches of 25, 25 and 10.
    for (size_t from = 0; from < wanted.size(); from += BatchSize) {
      const auto begin = wanted.begin() + static_cast<ptrdiff_t>(from);
      const auto count = static_cast<ptrdiff_t>(std::min(BatchSize, wanted.size() - from));
      batches.push_back(ReadBatch({begin, begin + count}));
      // Only the first batch, and only while there is nothing to show yet.
      if (batches.size() == 1 && mine_.empty()) ShowFirst(batches[0]).Forget();
    }
    before = TextOf(reply.data, "before");
    // A plain list that fills its limit of 100 may have been cut off and is read once more with
    // 1000. With pages, it goes on only while there is a next one and the last one brought new
    // ids; otherwise a repeated page would keep this going forever.
    more = plain ? items.size() == limit && limit < Most : !before.empty() && order.size() > listed;
    if (plain) limit = Most;
  }
  // One lost batch makes the whole read fail, so that documents don't seem to be missing from the
  // list. ReadMine then tries again.
  for (const auto& batch : batches) {
    std::optional<Documents> read = co_await batch;
    if (!read) co_return std::nullopt;
    for (Document& document : *read) known[document->id] = std::move(document);
  }
  Documents all;
  for (const std::string& id : order) {
    // Only document is a reference; here is a pointer of its own, so moving it leaves mine_ as it
    // is. An id whose content couldn't be read has no document and is left out.
    Document &document = known[id], here = Find(id);
    if (!document) continue;
    // It may have been saved since it was asked for. Who went on from the older text would get a copy.
    all.push_back(here && here->version > document->version ? std::move(here) : std::move(document));
  }
  co_return all;
}

// Nobody has to wait for the whole of a long list.
Task<> LibraryStore::ShowFirst(Task<std::optional<Documents>> batch) {
  const int run = run_;
  const std::optional<Documents> read = co_await batch;
  // If the whole list or a document made here came first, this part of it must not replace that.
  if (run != run_ || !read || !mine_.empty()) co_return;
  // Copied, not moved, since ReadAll waits for the same batch. mineRead_ stays as it is, because
  // this isn't the whole list.
  mine_ = *read;
  ListChanged();
}

Task<std::optional<LibraryStore::Documents>> LibraryStore::ReadBatch(std::vector<std::string> ids) {
  Json references = Json::array();
  for (const std::string& id : ids) references.push_back(Kind() + ":" + id);
  struct Read {
    bool lost = false;
    Documents documents;
    std::vector<std::pair<std::string, std::string>> unreadable;  // and why
    Json left;                                                    // didn't fit into the answer
  };
  Documents all;
  for (int attempt = 0; attempt < LoadAttempts; ++attempt) {
    const std::string asked = WriteJson({{"refs", references}});
    const QueltCreatorApi::Answer answer = co_await QueltCreatorApi::Ask("Library/batch", asked);
    // Megabytes: their tree begins and ends on another thread.
    Read read = co_await Workers::Run([answer, sort = sort_] {
      const Reply reply = QueltCreatorApi::Read(*answer);
      Read read{.lost = reply.Lost()};
      const bool plain = reply.data.is_array();  // the laboratory's kinds come as a list that has no pages
      const Json& items = plain ? reply.data : PartOf(reply.data, "items");
      for (const Json& item : items) {
        Reading<LibrarySort::Draft> document = sort->ReadItem(item);
        if (document)
          read.documents.push_back(*document);
        else
          read.unreadable.emplace_back(TextOf(item, "id"), document.why);
      }
      read.left = PartOf(reply.data, "left");
      return read;
    });
    for (const auto& [id, why] : read.unreadable) Unreadable(Kind(), id, why);
    if (read.lost) continue;
    std::ranges::move(read.documents, std::back_inserter(all));
    // What is left must be less than what was asked for, or the same request would be repeated
    // without end. If all 25 of 25 are left, it ends with what it has.
    if (!read.left.is_array() || read.left.empty() || read.left.size() >= references.size()) co_return std::move(all);
    references = std::move(read.left);
    // The loop raises this to 0, so each further part has all its attempts again.
    attempt = -1;
  }
  co_return std::nullopt;
}

// ---- others', and older versions

LibraryStore::Document LibraryStore::Cached(const std::string& id) const {
  auto found = cache_.find(id);
  if (found == cache_.end()) return nullptr;
  const auto& [reading, known, isOld] = found->second;
  // A finished reading that brought a document wins; while one is running or after it failed, the
  // document known before is still shown.
  return reading && reading.Done() && !reading.Failed() && reading.Result() ? reading.Result() : known;
}

Task<LibraryStore::Document> LibraryStore::Read(std::string reference) {
  if (user_ != LibrarySort::Who()) Reset();
  // "abc@v3" gives the id "abc" and the version "3". Without an @ the version is empty, which
  // means the latest one.
  const size_t at = reference.find('@', 1);
  const std::string id = reference.substr(0, at);
  std::string version = at == std::string::npos ? "" : reference.substr(at + 1);
  version.erase(0, version.find_first_not_of('v'));
  // Both become part of a route, so nothing is asked for with other characters.
  if (!LibrarySort::IsPlain(id) || (!version.empty() && !LibrarySort::IsPlain(version))) co_return nullptr;
  if (version.empty()) {
    // The list is being read again: it may bring a newer one.
    while (mineRead_ && !failing_ && !loading_.Done() && Find(id)) co_await NextFrame();
    if (Document mine = Find(id)) co_return mine;
    if (Document unsaved = saver_->Unsaved(id)) co_return unsaved;
  }
  // Taken before the entry is replaced, to fall back on if nobody answers.
  const Document before = Cached(reference);
  Other& other = cache_[reference];
  // A running request is shared by all who ask for the same reference. A finished one is repeated
  // if it brought nothing or a change may have been missed since.
  if (!other.reading || other.reading.Failed() || (other.reading.Done() && (other.isOld || !other.reading.Result())))
    other = {.reading = ReadOne(id, version), .known = before};
  // A copy of the task, because a notice may erase the entry during the wait and leave the
  // reference dangling.
  const Task<Document> reading = other.reading;
  const Document now = co_await reading;
  // No document means two things: if the id is known to be gone, none is returned, otherwise the
  // one from before.
  co_return now || gone_.contains(id) ? now : before;
}

Task<LibraryStore::Document> LibraryStore::ReadOne(std::string id, std::string version) {
  const Reply reply =
      co_await QueltCreatorApi::Insist("Library/get/" + Kind() + "/" + id + (version.empty() ? "" : "/" + version));
  // Only a request for the latest version can show that the document is gone; a missing old
  // version says nothing about the rest.
  if (reply.reason == "not_found" && version.empty()) {
    gone_[id] = Clock::RealTime();
    if (auto found = cache_.find(id); found != cache_.end()) found->second.known = nullptr;
  }
  if (!reply.ok) co_return nullptr;
  gone_.erase(id);
  Reading<LibrarySort::Draft> document = sort_->ReadItem(reply.data);
  if (!document) Unreadable(Kind(), id, document.why);
  co_return document ? *document : nullptr;
}

// ---- what the open scene names

std::vector<std::string> LibraryStore::NamedHere() const {
  std::vector<std::string> ids;
  const std::string beginning = Kind() + ":";
  for (const std::string& use : QueltLibraryUsage::SceneUses()) {
    if (!use.starts_with(beginning)) continue;
    // "quizzes:abc@3" gives "abc". Without an @, find returns npos, and what remains after the
    // subtraction is still far beyond the end, so substr takes the rest.
    std::string id = use.substr(beginning.size(), use.find('@', beginning.size() + 1) - beginning.size());
    if (ids.empty() || ids.back() != id) ids.push_back(std::move(id));  // they are sorted
  }
  return ids;
}

std::vector<LibraryStore::Document> LibraryStore::Here() {
  Documents all = Mine();
  for (const std::string& id : NamedHere()) {
    if (Find(id)) continue;
    if (Document known = Cached(id)) all.push_back(std::move(known));
    // Nobody waits for this: the list is returned with what is known now, and ReadOther calls
    // ListChanged when more has come.
    ReadOnce(id);
  }
  return all;
}

void LibraryStore::ReadOnce(const std::string& id) {
  if (id.empty()) return;
  const double now = Clock::RealTime();
  const auto [asked, isNew] = asked_.try_emplace(id, now);
  // This may be called often for the same id. Asked for at second 100, a document that is still
  // missing is asked for again from 110 on, and one that is cached isn't.
  if (!isNew && (Cached(id) || now - asked->second < LookAgain)) return;
  asked->second = now;
  ReadOther(id).Forget();
}

Task<> LibraryStore::ReadOther(std::string id) {
  co_await LoadMine();  // or each of one's own would be asked for by itself
  // Taken after LoadMine, which may itself call Reset and so raise run_.
  const int run = run_;
  const Document before = Cached(id);
  const bool wasGone = gone_.contains(id);
  const Document now = co_await Read(id);
  if (run != run_) co_return;
  const bool isNews = gone_.contains(id) != wasGone;
  // Pointers are compared, so a document that was read anew counts as changed even if its text is
  // the same.
  if (isNews || now != before) ListChanged();
  if (isNews) QueltSceneCheck::LookAgain();
}

Task<> LibraryStore::LoadHere() {
  co_await LoadMine();
  std::vector<Task<Document>> reading;
  // All requests are started before the first is waited for, so they run side by side.
  for (const std::string& id : NamedHere()) reading.push_back(Read(id));
  for (const Task<Document>& one : reading) co_await one;
}

bool LibraryStore::IsGone(const std::string& id) {
  if (id.empty() || Find(id)) return false;
  // The answer is what is known at this moment: false until the backend has said that there is no
  // such document.
  ReadOnce(id);
  return gone_.contains(id);
}

std::string LibraryStore::WhoTold(const std::string& id) const {
  const auto found = told_.find(id);
  return found == told_.end() ? "" : found->second;
}

std::string LibraryStore::NameOfMissing(const std::string& id) {
  return UI::QueltLoc::Get(IsGone(id) ? "library.name.deleted" : "library.name.coming");
}

Task<> LibraryStore::Refresh(std::string id, bool refused) {
  const int run = run_;
  Document latest = co_await ReadOne(id, "");
  // While a text is on its way, the list shows that one, and the saver settles what becomes of it.
  if (run != run_ || saver_->Unsaved(id)) co_return;
  if (gone_.contains(id) && std::erase_if(mine_, [&](const Document& document) { return document->id == id; }))
    ListChanged();
  if (!latest) co_return;
  Document here = Find(id);
  // Normally only a higher version replaces the one here. After a refusal the text here has the
  // same version number as the backend's but other content, so it is replaced in any case.
  if (!here || (!refused && here->version >= latest->version)) co_return;
  Put(std::move(latest));
  ListChanged();
}

void LibraryStore::OnNotice(RoomPlayer* by, const std::string& id) {
  if (id.empty()) return;
  cache_.erase(id);
  asked_.erase(id);
  const RoomPlayer* me = QueltCreatorNet::Me();
  // Empty for one's own changes, also if they come from another player with the same userId.
  told_[id] = by && me && by->userId != me->userId ? QueltCreatorNet::NameOf(by) : "";
  // Only documents in mine_ are read before listeners hear of it. Others have just left the cache,
  // so the next Read fetches them.
  if (by != QueltCreatorNet::Me() && Find(id))
    TakeOver(id).Forget();
  else
    Changed(id);
}

// Listeners read the document again, and must not find the old one.
Task<> LibraryStore::TakeOver(std::string id) {
  const int run = run_;
  co_await Refresh(id);
  if (run == run_) Changed(id);
}

// ---- changes

Task<LibraryStore::Made> LibraryStore::Add(LibrarySort::Draft document) {
  if (user_ != LibrarySort::Who()) Reset();  // or the new one would go with what the last person had
  const int run = run_;
  // A draft that may have to be sent again has the id "new:" and a key: so it is made once, even if an answer was lost.
  const std::string key = document->id.starts_with("new:") ? document->id.substr(4) : Secure::HexId();
  Reply reply = co_await sort_->Create(document, key);
  // If somebody else signed in meanwhile, there is no document here although the reply may be ok.
  if (!reply.ok || run != run_) co_return Made{nullptr, std::move(reply)};
  ++changes_;
  Put(document);
  // Noted so that the first save under the same title doesn't count as a change of the list.
  titles_[document->id] = sort_->header(*document).title;
  QueltOrganizer::Made(Kind(), document->id);
  ListChanged();
  co_return Made{document, std::move(reply)};
}

void LibraryStore::OnKept(const Saved& saved, const std::string& id) {
  if (!saved.document) {
    // The list holds a text that isn't kept.
    if (saved.reply.reason != "deleted") Refresh(id, true).Forget();
    return;
  }
  // A copy is one's own even if the original was somebody else's, so it goes into mine_ directly.
  saved.beside ? Put(saved.document) : Take(saved.document);
  if (saved.beside) {
    ++changes_;
    QueltOrganizer::Made(Kind(), saved.document->id);
    QueltOrganizer::Move(Kind(), saved.document->id, QueltOrganizer::FolderOf(Kind(), id));
    // This is the reply that caused the copy: the original is gone, so it leaves the list too.
    if (saved.reply.reason == "not_found")
      std::erase_if(mine_, [&](const Document& gone) { return gone->id == id; });
    else
      Refresh(id).Forget();  // from now on it shows what the others wrote
  }
  const LocText title = sort_->header(*saved.document).title;
  // A new title changes what lists show; other edits only need MineChanged. A document without a
  // noted title counts as changed, unless its title is empty.
  if (std::exchange(titles_[saved.document->id], title) == title)
    MineChanged();
  else
    ListChanged();
  QueltCreatorNet::Notice(ChangedNotice(), saved.document->id);
}

Task<LibraryStore::Reply> LibraryStore::Delete(std::string id) {
  const int run = run_;
  Reply reply = co_await QueltCreatorApi::Insist("Library/delete/" + Kind() + "/" + id, "{}");
  if (reply.reason == "not_found") reply.ok = true;  // perhaps since we asked first
  if (!reply.ok || run != run_) co_return reply;
  ++changes_;
  // Only once the backend has deleted it: if that fails, an unsaved text stays on its way. This
  // calls OnKept with the reason "deleted", which reads nothing anew.
  saver_->Forget(id);
  std::erase_if(mine_, [&](const Document& document) { return document->id == id; });
  cache_.erase(id);
  QueltOrganizer::Forget(Kind(), id);
  ListChanged();
  QueltCreatorNet::Notice(ChangedNotice(), id);
  co_return reply;
}

Task<std::string> LibraryStore::OwnerOf(std::string id) {
  const Reply reply = co_await QueltCreatorApi::Insist("Library/get/" + Kind() + "/" + id);
  co_return TextOf(reply.data, "owner");
}

Task<Json> LibraryStore::Usage(std::string id) {
  Reply reply = co_await QueltCreatorApi::Insist("Library/usage/" + Kind() + "/" + id);
  // Null if the request failed, whereas an empty array means that nothing was listed.
  co_return reply.ok&& reply.data.is_array() ? std::move(reply.data) : Json();
}

}  // namespace Quelt::Creator
