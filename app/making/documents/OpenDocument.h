#pragma once
#include <deque>

#include "app/interface/focus/EditPointer.h"
#include "app/interface/notices/QueltToasts.h"
#include "app/interface/panels/Studio.h"
#include "app/making/documents/QueltLibraryStore.h"
#include "app/making/editing/together/DeletionWatch.h"
#include "engine/scene/Application.h"
#include "engine/scene/Waits.h"

namespace Quelt::Creator {

// The document that a studio has open. What one changes is saved by itself and can be taken back. What another device
// changes appears here while nobody writes. The studio's mark says how saving stands.
//
//   document_ = Make<OpenDocument<QuizDef>>(QueltQuizzes::Library(), *window_, "quiz.");
//   document_->Replaced.Listen(this, &QuizStudio::Rebuild);
//   document_->Open(quiz);
//   document_->Do([](QuizDef& quiz) { quiz.sections.emplace_back(); });
//   document_->Type("title", [&](QuizDef& quiz) { quiz.title.Set("en", typed); });
//
// Its texts stand behind the prefix: "quiz.saveFailed", "quiz.notReady" and "quiz.beside".
template <std::derived_from<ILibraryDoc> T>
class OpenDocument final : public Object {
 public:
  using Store = QueltLibraryStore<T>;
  static constexpr float SaveAfter = 1.2f, CalmAfter = 0.3f;  // seconds without a further change
  static constexpr size_t MostUndone = 100;                   // changes that can be undone

  OpenDocument(Store& store, Studio& window, std::string texts)
      : store_(store), window_(window), texts_(std::move(texts)) {
    std::erase(*all_, Ref<OpenDocument>());
    all_->emplace_back(*this);
    store.MineChanged.Listen(this, &OpenDocument::Follow);
    store.SavingChanged.Listen(this, &OpenDocument::OnSaving);
    store.Changed.Listen(this, &OpenDocument::OnSaving);
    // Texts typed a moment ago are saved before the program ends.
    Application::Now().ending.Listen(Action<>(this, [this] {
      Editing::EditTypingFocus::Release();
      if (dirty_) Save().Forget();
    }));
    window.Let(Studio::Undo, {this, &OpenDocument::Undo}, [this] { return CanUndo(); });
    window.Let(Studio::Redo, {this, &OpenDocument::Redo}, [this] { return CanRedo(); });
  }

  void Open(T document) {
    *now_ = std::move(document);
    past_.clear();
    future_.clear();
    stale_ = true;
    EndTyping();
    opened_ = before_;
    ShowSaved();
  }
  const T& now() const { return *now_; }
  const T& operator*() const { return *now_; }
  const T* operator->() const { return now_.get(); }
  std::string selected;  // what the studio shows of it; comes back with a change that is taken back

  Event<> Changed;                   // here
  Event<const std::string&> Edited;  // the same, with the place where somebody types; empty: its parts changed
  Event<> Calm;                      // a moment after a change, for what takes a while
  Event<> Replaced;  // another text took its place: a change was taken back, or another device has saved one

  // ---- changing it
  template <class F>
  void Do(F&& change) {
    Note();
    const std::string was = selected;
    change(*now_);
    Keep({}, was);
  }
  // All that is typed in one place is one step for undo.
  template <class F>
  void Type(const std::string& place, F&& change) {
    if (place != place_) Note();
    change(*now_);
    Keep(place, selected);
  }
  // For editors that write into it themselves, and then say where.
  const std::shared_ptr<T>& shared() const { return now_; }
  void Written(const std::string& place) {
    Keep(place, selected);
    Note();  // the next one is told only when it has happened, too
  }
  // What no one would want to take back: the link of a picture that was made by itself.
  template <class F>
  void Amend(F&& change) {
    change(*now_);
    Touch();
  }
  void EndTyping() {  // what is typed next is another change
    place_.clear();
    Note();
  }

  bool CanUndo() const { return !past_.empty() && !locked; }
  bool CanRedo() const { return !future_.empty() && !locked; }
  void Undo() { Turn(past_, future_); }
  void Redo() { Turn(future_, past_); }
  bool locked = false;  // something on its way belongs to a place that must stay

  // ---- keeping it
  // Done once what was written is kept, or can't be. False: it isn't.
  Task<bool> Save() {
    if (user_ != LibrarySort::Who()) co_return false;
    if (!std::exchange(dirty_, false) && store_->SavingOf(now_->id) == Store::State::Done) co_return !failed_;
    const std::string id = now_->id;
    const typename Store::Saved saved = co_await store_->Save(*now_);
    if (saved.beside) UI::QueltToasts::ShowKey(texts_ + "beside", UI::ToastKind::Warning, 8);
    if (Ended() || now_->id != id) co_return saved.document != nullptr;
    if (saved.document) {
      now_->id = saved.document->id;
      now_->version = saved.document->version;
      if (saved.beside) {
        beside_ = true;
        Rename(*saved.document);
      }
    } else if (saved.reply.reason != "deleted") {
      if (!std::exchange(failed_, true))
        UI::QueltToasts::ShowKey(texts_ + (saved.reply.NotReady() ? "notReady" : "saveFailed"), UI::ToastKind::Error);
      dirty_ = true;
    }
    ShowSaved();
    co_return saved.document != nullptr;
  }
  // Who has deleted a document that is open here, with a way to have it back as a new one.
  static void SayDeleted(Ref<Store> store, T gone) {
    const std::string who = store->WhoTold(std::exchange(gone.id, "")), name = gone.Name();
    gone.version = 0;
    DeletionWatch::Say(who, name, Action<>([store, gone = std::move(gone)] {
                         if (store) store->Create(gone).Forget();
                       }));
  }
  void Drop() {  // it was deleted
    dirty_ = false;
    gone_ = true;
  }
  bool gone() const { return gone_; }
  // Changes one whose studio has closed: for what was still on its way then. Whoever has opened it again goes on from
  // that, or there would be two versions.
  static Task<> ChangeKept(Ref<Store> store, std::string id, std::function<void(T&)> change) {
    typename Store::Typed kept;
    do {
      while (store && store->SavingOf(id) != Store::State::Done) co_await NextFrame();  // the last words come first
      if (!store) co_return;
      kept = co_await store->Resolve(id);
      // While it was read, another change may have been made.
    } while (store && (store->SavingOf(id) != Store::State::Done || store->Known(id) != kept));
    if (!kept || !store) co_return;
    const auto again = std::ranges::find_if(*all_, [&](const auto& one) { return one && one->now_->id == id; });
    if (again != all_->end()) {
      const Ref<OpenDocument> open = *again;
      open->Amend(change);
      if (!Editing::EditTypingFocus::Active()) open->Replaced();
      co_return;
    }
    T changed = *kept;
    change(changed);
    co_await store->Save(std::move(changed));
  }
  bool IsDirty() const { return dirty_; }

  void Follow() {
    ShowSaved();
    if (gone_ || now_->id.empty() || store_->SavingOf(now_->id) != Store::State::Done) return;
    if (!dirty_ && store_->IsGone(now_->id)) return CloseDeleted();  // else what is written becomes a new one
    const auto latest = store_->FindHere(now_->id);
    if (!latest || latest->version <= now_->version) return;
    if (dirty_) {
      if (WasHere(*latest)) now_->version = latest->version;
      return;
    }
    if (Editing::EditTypingFocus::Active()) return FollowOnceTyped().Forget();
    now_->version = latest->version;
    if (Record::Write(*now_) == Record::Write(*latest)) return;  // it was ours
    EndTyping();
    Remember(before_, selected);
    *now_ = T(*latest);
    stale_ = true;
    Note();
    Replaced();
  }

 private:
  // Whether this was written here: it was still being saved when one opened it again and wrote on.
  bool WasHere(const T& saved) const {
    const auto same = [&saved, text = Record::Write(saved)](const std::shared_ptr<const T>& before) {
      if (!before) return false;
      T then = *before;
      then.version = saved.version;
      return Record::Write(then) == text;
    };
    return same(opened_) || same(before_) || std::ranges::any_of(past_, same, &Moment::document);
  }
  // Else the next change would be made to the old text, and end up in a copy.
  Task<> FollowOnceTyped() {
    if (std::exchange(waits_, true)) co_return;
    while (Editing::EditTypingFocus::Active()) {
      co_await NextFrame();
      if (Ended()) co_return;
    }
    waits_ = false;
    Follow();
  }
  struct Moment {
    std::shared_ptr<const T> document;
    std::string selected;
  };
  using Moments = std::deque<Moment>;

  // A copy is called as the library calls it.
  void Rename(const T& copy) {
    if constexpr (requires { now_->title = copy.title; }) {
      now_->title = copy.title;
    } else {
      now_->name = copy.name;
    }
    stale_ = true;
    Note();
    Replaced();
  }
  // How it is before the next change.
  void Note() {
    if (std::exchange(stale_, false)) before_ = std::make_shared<const T>(*now_);
  }
  void Remember(std::shared_ptr<const T> document, std::string chosen) {
    past_.push_back({std::move(document), std::move(chosen)});
    if (past_.size() > MostUndone) past_.pop_front();
  }
  void Keep(const std::string& place, const std::string& was) {
    if (place.empty() || place != place_) Remember(before_, was);
    place_ = place;
    future_.clear();
    Touch();
    Edited(place);
  }
  void Turn(Moments& from, Moments& to) {
    Editing::EditTypingFocus::Release();  // or the field writes what it shows over what comes back
    EndTyping();
    const Json written = Record::ToTree(*now_);
    while (!from.empty()) {
      const Moment moment = std::move(from.back());
      from.pop_back();
      // Saving gives it another version, and sometimes another id: that stays.
      T then = *moment.document;
      then.id = now_->id;
      then.version = now_->version;
      if (Record::ToTree(then) == written) continue;  // somebody has typed, and taken it back in the field
      to.push_back({before_, selected});
      *now_ = std::move(then);
      selected = moment.selected;
      stale_ = true;
      Note();
      Replaced();
      return Touch();
    }
  }
  void Touch() {
    stale_ = dirty_ = true;
    beside_ = failed_ = false;
    ++changes_;
    ShowSaved();
    SaveSoon().Forget();
    CalmSoon().Forget();
    Changed();
  }
  Task<> SaveSoon() {
    const int change = changes_;
    co_await RealSeconds(SaveAfter);
    if (!Ended() && change == changes_) co_await Save();
  }
  Task<> CalmSoon() {
    const int change = changes_;
    co_await RealSeconds(CalmAfter);
    if (Ended() || change != changes_) co_return;
    Note();
    Calm();
  }
  void OnSaving(const std::string& id) {
    if (id == now_->id) Follow();
  }
  void CloseDeleted() {
    Drop();
    SayDeleted(store_, *now_);
    if (window_) window_->Closing();
  }
  void ShowSaved() {
    if (!window_) return;
    using State = typename Store::State;
    const State state = store_->SavingOf(now_->id);
    if (failed_) return window_->SetSaved(Studio::NotSaved, {this, [this] { Save().Forget(); }});
    window_->SetSaved(state == State::Waiting          ? Studio::KeptHere
                      : dirty_ || state != State::Done ? Studio::Saving
                      : beside_                        ? Studio::NowACopy
                                                       : Studio::Saved);
  }

  static inline PerRun<std::vector<Ref<OpenDocument>>> all_;
  Ref<Store> store_;
  Ref<Studio> window_;
  std::string texts_, place_;
  std::string user_ = LibrarySort::Who();
  std::shared_ptr<T> now_ = std::make_shared<T>();
  std::shared_ptr<const T> opened_, before_;
  Moments past_, future_;
  bool stale_ = true, dirty_ = false, beside_ = false, failed_ = false, waits_ = false, gone_ = false;
  int changes_ = 0;
};

}  // namespace Quelt::Creator
