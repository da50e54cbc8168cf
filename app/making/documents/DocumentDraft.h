#pragma once
#include <deque>

#include "app/interface/focus/EditPointer.h"
#include "app/interface/notices/QueltToasts.h"
#include "app/interface/panels/Studio.h"
#include "app/making/documents/QueltLibraryStore.h"
#include "engine/scene/Waits.h"

namespace Quelt::Creator {

// A document of the library while somebody edits it: a copy that is kept by itself a moment after each change. Every
// change can be taken back; what is typed in one place is one change. A studio shows it and follows its events.
//
//   draft_ = Make<DocumentDraft<QuizDef>>(store, quiz, *window_, "quiz");
//   draft_->Do([&](QuizDef& quiz) { quiz.items.pop_back(); });
//   draft_->Type("q3", [&](QuizDef& quiz) { quiz.Item("q3")->text.Set("en", typed); });
template <class Def>
class DocumentDraft final : public Object {
 public:
  static constexpr float SaveAfter = 1.2f, CalmAfter = 0.3f;  // seconds without a further change
  static constexpr size_t Longest = 100;                      // changes that can be taken back
  using Store = QueltLibraryStore<Def>;
  using Change = std::function<void(Def&)>;

  // `texts`: what the keys of its messages begin with: "quiz.beside", "quiz.notReady", "quiz.saveFailed".
  DocumentDraft(Store& store, Def document, Studio& window, std::string texts)
      : store_(store), window_(window), texts_(std::move(texts)), now_(std::make_shared<Def>(std::move(document))) {
    Note();
  }

  const Def& operator*() const { return *now_; }
  const Def* operator->() const { return now_.get(); }
  std::string selected;  // comes back with what is taken back

  Event<> Replaced;                  // all of it may be another
  Event<const std::string&> Edited;  // what was typed in this place; empty: its parts changed
  Event<> Calm;                      // a moment after a change, for what takes a while

  // ---- changing it
  void Do(const Change& change) {
    Note();
    const std::string was = selected;
    change(*now_);
    Keep("", was);
  }
  void Type(const std::string& place, const Change& change) {
    if (place != place_) Note();
    change(*now_);
    Keep(place, selected);
  }
  // For editors that write into it themselves, and then say where.
  const std::shared_ptr<Def>& shared() const { return now_; }
  void Written(const std::string& place) { Keep(place, selected); }

  void EndTyping() {  // what is typed there next is another change
    place_.clear();
    Note();
  }
  bool CanUndo() const { return !past_.empty(); }
  bool CanRedo() const { return !future_.empty(); }
  void Undo() { Turn(past_, future_); }
  void Redo() { Turn(future_, past_); }

  // ---- keeping it
  // Done once what was written is kept, or can't be. False: it isn't.
  Task<bool> Save() {
    if (user_ != LibrarySort::Who()) co_return false;
    const bool onItsWay = store_.SavingOf(now_->id) != Store::State::Done;
    if (!std::exchange(dirty_, false) && !onItsWay) co_return !failed_;
    const std::string id = now_->id;
    const typename Store::Saved saved = co_await store_.Save(*now_);
    if (saved.beside) UI::QueltToasts::ShowKey(texts_ + ".beside", UI::ToastKind::Warning, 8);
    if (Ended() || now_->id != id) co_return saved.document != nullptr;
    if (saved.document) {
      now_->id = saved.document->id;  // another one, where somebody else had changed it too
      now_->version = saved.document->version;
      if (saved.beside) {
        now_->title = saved.document->title;
        beside_ = true;
        Replace();
      }
    } else if (saved.reply.reason != "deleted") {
      if (!std::exchange(failed_, true))
        UI::QueltToasts::ShowKey(texts_ + (saved.reply.NotReady() ? ".notReady" : ".saveFailed"), UI::ToastKind::Error);
      dirty_ = true;
    }
    ShowSaved();
    co_return saved.document != nullptr;
  }

  // Another device may have saved it. While nothing is written here, that is shown at once.
  void Follow() {
    ShowSaved();
    if (dirty_ || Editing::EditTypingFocus::Active() || store_.SavingOf(now_->id) != Store::State::Done) return;
    const auto latest = store_.FindMine(now_->id);
    if (!latest || latest->version <= now_->version) return;
    now_->version = latest->version;
    if (Record::Write(*now_) == Record::Write(*latest)) return;  // it was ours
    EndTyping();
    past_.push_back({before_, selected});
    *now_ = Def(*latest);
    Replace();
  }
  void Drop() { dirty_ = false; }  // it is deleted: nothing is to be kept

  void ShowSaved() {
    if (failed_) return window_->SetSaved(Studio::NotSaved, {this, [this] { Save().Forget(); }});
    const auto state = store_.SavingOf(now_->id);
    window_->SetSaved(state == Store::State::Waiting          ? Studio::KeptHere
                      : dirty_ || state != Store::State::Done ? Studio::Saving
                      : beside_                               ? Studio::NowACopy
                                                              : Studio::Saved);
  }

 private:
  struct Moment {
    std::shared_ptr<const Def> document;
    std::string selected;
  };

  // How it is before the next change.
  void Note() {
    if (std::exchange(stale_, false)) before_ = std::make_shared<const Def>(*now_);
  }
  void Keep(const std::string& place, const std::string& was) {
    if (place.empty() || place != place_) {
      past_.push_back({before_, was});
      if (past_.size() > Longest) past_.pop_front();
    }
    place_ = place;
    future_.clear();
    Touch();
    Edited(place);
  }
  void Touch() {
    stale_ = dirty_ = true;
    beside_ = failed_ = false;
    ++changes_;
    ShowSaved();
    SaveSoon().Forget();
    CalmSoon().Forget();
  }
  void Replace() {
    stale_ = true;
    Note();
    Replaced();
  }
  void Turn(std::deque<Moment>& from, std::deque<Moment>& to) {
    Editing::EditTypingFocus::Release();  // or the field writes what it shows over what comes back
    EndTyping();
    const Json written = Record::ToTree(*now_);
    while (!from.empty()) {
      Moment moment = std::move(from.back());
      from.pop_back();
      // Saving gives it another version, and sometimes another id: that stays.
      Def then = *moment.document;
      then.id = now_->id;
      then.version = now_->version;
      if (Record::ToTree(then) == written) continue;  // somebody has typed, and taken it back in the field
      to.push_back({before_, selected});
      selected = moment.selected;
      *now_ = std::move(then);
      Touch();
      return Replace();
    }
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

  Store& store_;
  Ref<Studio> window_;
  std::string texts_;
  std::shared_ptr<Def> now_;
  std::shared_ptr<const Def> before_;
  std::deque<Moment> past_, future_;
  std::string place_;  // where somebody types
  std::string user_ = LibrarySort::Who();
  bool stale_ = true, dirty_ = false, beside_ = false, failed_ = false;
  int changes_ = 0;
};

}  // namespace Quelt::Creator
