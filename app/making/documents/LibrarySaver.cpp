/*
 * Carries edited documents to the backend and holds each one until its save has an answer. Save
 * puts the newest text into one entry per id and starts a Write loop if there was no entry; that
 * loop keeps a file on the device, lets Send judge the answer and normally ends in Finish, which
 * drops entry and file before it tells listeners and waiters. A conflict leads through KeepBeside
 * to a second document. Stop raises run_, so loops of the previous user end at their next check.
 * Entries can vanish during a wait, so Find is called again after it.
 */
#include "app/making/documents/LibrarySaver.h"

#include "app/interface/notices/QueltToasts.h"
#include "app/network/UnsavedWork.h"
#include "base/Log.h"
#include "base/Text.h"
#include "base/data/Files.h"
#include "base/data/Hash.h"
#include "engine/scene/Clock.h"
#include "engine/scene/Waits.h"

namespace Quelt::Creator {

namespace {

constexpr int QuietAttempts = 2;    // a single lost answer is nothing to worry people with
constexpr float LongestPause = 15;  // seconds

// A digest is enough to recognise one's own text in a later answer, so the texts sent before
// needn't be stored.
std::string Mark(const std::string& content) { return Text::Hex(Hash::Sha1(content)); }

}  // namespace

// One document on its way.
struct LibrarySaver::Step {
  // The pointer that was wanted when the step began: Write compares it with the current one to see
  // whether a later text came in.
  LibrarySort::Draft document;
  std::string content;
  QueltCreatorApi::Reply reply;
  int version = 0;
};

// ---- what is asked for

Task<LibrarySaver::Saved> LibrarySaver::Save(LibrarySort::Draft document) {
  if (user_ != LibrarySort::Who()) Stop();
  // An editor may still hold a document that became a copy. If moved_ has version 4 for it, a text
  // that stands on 4 or 3 goes to the copy, while one that stands on 5 keeps its own id.
  if (auto moved = moved_.find(document->id); moved != moved_.end() && document->version <= moved->second.version) {
    document->id = moved->second.id;
    sort_->nameCopy(*document);
  }
  const std::string id = document->id;
  auto [place, fresh] = writing_.try_emplace(id);
  Writing& writing = place->second;
  if (fresh) writing.version = document->version;
  writing.wanted = std::move(document);
  // Taken before Write starts, because Finish removes the entry together with its TaskSource.
  // Calls that come while the entry exists share this one answer.
  Task<Saved> answer = writing.answered.task();
  if (fresh)
    Write(id).Forget();
  else
    KeepHere(id, writing);
  Changed(id);  // who opens it again finds this text
  return answer;
}

LibrarySaver::State LibrarySaver::Of(const std::string& id) const {
  auto found = writing_.find(id);
  return found == writing_.end() ? State::Done : found->second.state;
}

LibrarySaver::Document LibrarySaver::Unsaved(const std::string& id) const {
  auto found = writing_.find(id);
  return found == writing_.end() ? nullptr : found->second.wanted;
}

std::vector<LibrarySaver::Document> LibrarySaver::AllUnsaved() const {
  std::vector<Document> all;
  for (const auto& [id, writing] : writing_) all.push_back(writing.wanted);
  return all;
}

void LibrarySaver::Forget(const std::string& id) {
  // The result has no document, only this reason, by which LibraryStore::OnKept tells a deletion
  // from a refusal.
  if (Find(id)) Finish(id, {.reply = {.reason = "deleted"}});
}

void LibrarySaver::Stop() {
  // The entries leave the map before their answers complete, so whoever saves again from there
  // starts a fresh one. The files stay in the old user's folder, where Resume finds them when that
  // person is back.
  std::map<std::string, Writing> left = std::move(writing_);
  writing_.clear();
  moved_.clear();
  ++run_;
  user_ = LibrarySort::Who();
  for (auto& [id, writing] : left) writing.answered.Complete(Saved{.reply = {.reason = "offline"}});
}

LibrarySaver::Writing* LibrarySaver::Find(const std::string& id) {
  auto found = writing_.find(id);
  return found == writing_.end() ? nullptr : &found->second;
}

void LibrarySaver::SetState(const std::string& id, State state) {
  Writing* writing = Find(id);
  if (!writing || writing->state == state) return;
  writing->state = state;
  Changed(id);
}

void LibrarySaver::Finish(const std::string& id, Saved saved) {
  // The entry leaves the map first, so a listener that asks Of or Unsaved already gets Done and
  // none. Kept comes before Complete: the store has taken in the result when the caller of Save
  // goes on.
  auto writing = writing_.extract(id);
  if (writing.empty()) return;
  nowhere_->erase(Place(id));
  if (std::string kept = Place(id); Files::Exists(kept)) Files::Remove(kept);
  saved.beside = saved.beside || writing.mapped().beside;
  Kept(saved, id);
  Changed(id);
  writing.mapped().answered.Complete(std::move(saved));
}

// ---- kept on this device

std::string LibrarySaver::Place(const std::string& id) const {
  const std::string folder = Files::Data() + "/documents/" + user_ + "/" + sort_->kind;
  return id.empty() ? folder : folder + "/" + id + ".json";
}

void LibrarySaver::KeepHere(const std::string& id, const Writing& writing) const {
  if (!LibrarySort::IsPlain(id)) return;
  // The same shape as an item of the backend, so that ReadItem can read it back. The id is only in
  // the file's name.
  const Json all{{"version", writing.version}, {"sent", writing.sent}, {"content", sort_->Tree(*writing.wanted)}};
  if (Files::Write(Place(id), WriteJson(all)))
    nowhere_->erase(Place(id));
  else
    nowhere_->insert(Place(id));
}

LibrarySaver::LibrarySaver(std::shared_ptr<const LibrarySort> sort) : sort_(std::move(sort)) {
  static PerRun<bool> known;  // one entry stands for all kinds of documents
  if (std::exchange(known.Get(), true)) return;
  UnsavedWork::Add({.name = "documents",
                    .count = [] { return nowhere_->size(); },
                    .save = &LibrarySaver::WaitForBackend,
                    .letGo = [] { nowhere_->clear(); }});
}

// It is asked again and again.
Task<bool> LibrarySaver::WaitForBackend() {
  for (const double until = Clock::RealTime() + LongestPause; !nowhere_->empty() && Clock::RealTime() < until;)
    co_await NextFrame();
  if (nowhere_->empty()) co_return true;
  UI::QueltToasts::ShowKeyWith("tools.saveFailed", UI::ToastKind::Error, {UI::QueltLoc::Get("tools.saveWhy.offline")});
  co_return false;
}

bool LibrarySaver::HasLeft() const { return Files::Exists(Place()) && !Files::List(Place()).empty(); }

void LibrarySaver::Resume() {
  for (const std::string& file : HasLeft() ? Files::List(Place()) : std::vector<std::string>()) {
    const std::string id = file.substr(0, file.rfind('.'));
    if (writing_.contains(id) || !LibrarySort::IsPlain(id)) continue;
    const Json kept = ReadJson(Files::Read(Place(id)).value_or("")).OrDefault();
    Reading<LibrarySort::Draft> document = sort_->ReadItem(kept);
    if (!document) {
      // The file is left in place and is tried again at the next Resume.
      Log::Warning("[LibrarySaver] Unreadable " + Place(id) + ": " + document.why);
      continue;
    }
    (*document)->id = id;
    Writing& writing = writing_[id];
    writing.wanted = *document;
    writing.version = (*document)->version;
    // With these digests Send can still find out that a save whose answer the last run never got
    // did arrive.
    for (const Json& mark : PartOf(kept, "sent")) writing.sent.insert(AsText(mark).value_or(""));
    Write(id).Forget();
  }
}

// ---- the way to the backend

Task<> LibrarySaver::Write(std::string id) {
  const int run = run_;
  int attempt = 0;
  while (Writing* writing = Find(id)) {
    if (run != run_) co_return;
    auto step = std::make_shared<Step>();
    step->document = writing->wanted;
    step->content = sort_->Content(*step->document);
    writing->sent.insert(Mark(step->content));  // the program may end before the answer
    KeepHere(id, *writing);
    const Outcome outcome = co_await Send(id, step);
    writing = Find(id);
    if (!writing || run != run_) co_return;
    if (outcome == Outcome::Lost) {
      if (++attempt > QuietAttempts) SetState(id, State::Waiting);
      // The pause doubles with each loss in a row: 0.6, 1.2, 2.4 seconds and so on to 9.6; from
      // the sixth on, 19.2 is cut to 15.
      co_await RealSeconds(std::min(0.3f * static_cast<float>(1 << std::min(attempt, 6)), LongestPause));
      continue;
    }
    attempt = 0;
    SetState(id, State::Sending);
    if (outcome == Outcome::Again) continue;
    if (outcome == Outcome::Refused) {
      Finish(id, {.reply = std::move(step->reply)});
      co_return;
    }
    if (outcome == Outcome::Conflict) {
      co_await KeepBeside(id, step);
      co_return;
    }
    // The digests belong to the version the save stood on, so they go when that moves on. A later
    // text is then sent on top of the new version.
    writing->version = step->version;
    writing->sent.clear();
    if (writing->wanted != step->document) {  // they went on writing
      KeepHere(id, *writing);
      continue;
    }
    step->document->version = step->version;
    Finish(id, {.reply = std::move(step->reply), .document = step->document});
    co_return;
  }
}

Task<LibrarySaver::Outcome> LibrarySaver::Send(std::string id, std::shared_ptr<Step> step) {
  if (!IsWriterHere()) co_return Outcome::Lost;
  const std::string route = sort_->kind + "/" + id;
  // Both are copied before the wait, since the entry may be gone by the time the answer comes.
  const int base = Find(id)->version;
  const std::set<std::string> sent = Find(id)->sent;
  // Body leaves out a base of 0, so a document without a version is sent with 1.
  step->reply = co_await QueltCreatorApi::Send("Library/save/" + route,
                                               sort_->Body(*step->document, step->content, std::max(base, 1)));
  const QueltCreatorApi::Reply& reply = step->reply;
  if (reply.ok) {
    step->version = IntOf(reply.data, "version", base + 1);
    co_return Outcome::Saved;
  }
  if (reply.Lost()) co_return Outcome::Lost;
  if (reply.status == 403 || reply.reason == "not_found") co_return Outcome::Conflict;  // or gone: the text isn't
  if (reply.reason != "stale_version") co_return Outcome::Refused;
  // If the version after ours is what we sent, only the answer was lost.
  QueltCreatorApi::Reply next =
      co_await QueltCreatorApi::Send("Library/get/" + route + "/" + std::to_string(base + 1), {});
  if (next.Lost()) co_return Outcome::Lost;
  // Say A was sent on version 4, its answer was lost, and then B is refused as stale. If version 5
  // has the digest of A, it is ours and B is sent again on 5; if it has that of B, B is saved;
  // otherwise somebody else wrote it. This needs WriteJson to give the same text for the content
  // that came back as for the one that was sent.
  const std::string mark = next.ok ? Mark(WriteJson(PartOf(next.data, "content"))) : "";
  if (!sent.contains(mark)) co_return Outcome::Conflict;
  step->version = base + 1;
  if (mark == Mark(step->content)) {
    step->reply = std::move(next);
    co_return Outcome::Saved;
  }
  if (Writing* writing = Find(id)) {
    writing->version = base + 1;
    writing->sent.clear();
  }
  co_return Outcome::Again;
}

Task<> LibrarySaver::KeepBeside(std::string id, std::shared_ptr<Step> step) {
  const int run = run_;
  // Asked again, also in another run, it is the same copy.
  const std::string key = id + "-" + std::to_string(Find(id)->version) + "-" + Mark(step->content);
  // Writing and reading gives a separate object, so the new name and id don't touch the document
  // others hold. What newer programs wrote isn't part of that round trip and is handed over by
  // itself.
  LibrarySort::Draft copy = *sort_->read(sort_->write(*step->document));
  copy->newer = step->document->newer;
  copy->id.clear();
  copy->version = 0;
  sort_->nameCopy(*copy);
  while (true) {
    QueltCreatorApi::Reply made;
    if (IsWriterHere()) made = co_await sort_->Create(copy, key);
    Writing* writing = Find(id);
    if (!writing || run != run_) co_return;
    if (made.ok) break;
    if (!made.Lost()) {
      Finish(id, {.reply = std::move(made)});
      co_return;
    }
    SetState(id, State::Waiting);
    co_await RealSeconds(LongestPause / 2);
    if (!Find(id) || run != run_) co_return;
  }
  // Noted before Finish, whose answer may lead straight to another Save under the old id. The
  // version and the latest text are also taken now, as Finish removes the entry.
  moved_[id] = {Find(id)->version, copy->id};
  const LibrarySort::Draft latest = Find(id)->wanted;
  Finish(id, {.reply = std::move(step->reply), .document = copy, .beside = true});
  if (latest == step->document) co_return;
  // The copy also gets what was written since. The text itself is still open somewhere under its old name.
  LibrarySort::Draft later = *sort_->read(sort_->write(*latest));
  later->newer = latest->newer;
  later->id = copy->id;
  later->version = copy->version;
  sort_->nameCopy(*later);
  Save(later).Forget();
}

}  // namespace Quelt::Creator
