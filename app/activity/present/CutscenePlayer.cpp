#include "app/activity/present/CutscenePlayer.h"

#include <memory>
#include <set>

#include "app/activity/players/QueltPlayers.h"
#include "app/activity/present/CutsceneRun.h"
#include "app/activity/present/CutsceneView.h"
#include "app/activity/present/FilmSounds.h"
#include "app/activity/present/QueltPresent.h"
#include "app/interface/cover/QueltLoadingCover.h"
#include "app/interface/focus/ScreenBusy.h"
#include "app/interface/focus/ScreenTurns.h"
#include "app/making/editing/QueltEditPresenter.h"
#include "app/network/hub/ForPeople.h"
#include "app/network/hub/RoomEntries.h"
#include "app/people/pointing/QueltWorldClicks.h"
#include "base/Numbers.h"
#include "engine/scene/Clock.h"
#include "engine/scene/Scene.h"
#include "engine/scene/Waits.h"

namespace Quelt::Creator {

using Net = QueltCreatorNet;

namespace {

constexpr const char *TellPlay = "present.cs", *AskPlay = "present.play", *AskStop = "present.stop",
                     *AskSkipForAll = "present.skip", *AskNoteOwn = "present.own";
constexpr float LateFrom = 0.5f, WorthSeeing = 3;  // seconds: who comes that late doesn't begin
constexpr float TooFarAhead = -1;                  // seconds: such a start is left over, or forged
constexpr float AlmostOver = 0.5f;                 // seconds: the clocks of two devices never agree wholly
constexpr float BeginsWithin = 3;                  // seconds until one has heard of what one asked for
constexpr float Patience = 1.5f;                   // seconds after its end

float Since(int64_t t0) { return static_cast<float>(QueltPresent::Since(t0)) / 1000; }

// A film that runs on this device, for its player alone or for everybody.
struct Run {
  int64_t t0 = 0;
  std::unique_ptr<CutsceneRun> run;
};

struct State {
  Own<CutsceneView> view;
  std::string text;                                   // the room's value, as it was read last
  CutscenePlayer::RoomFilm film;                      // and what it says; without an id, none
  std::string showing;                                // the same as one word
  Run everybodys;                                     // where this device decides
  std::map<std::string, Run, std::less<>> own;        // by film: for some people, started here
  std::map<std::string, int64_t, std::less<>> asked;  // for everybody, started here: since when
  std::set<std::string, std::less<>> seen;            // showings that were watched here
  CutscenePlayer::RoomFilm wish;                      // for the person here alone, until they see the room
  double toldUntil = 0;                               // in real time: a narrator may go on after the film
};
PerRun<State> now;

std::string ShowingOf(std::string_view id, int64_t t0) { return std::string(id) + std::to_string(t0); }

// For everybody, once the device that decides sees the room: a value of the room, as that device may leave before.
constexpr const char* NextKey = "csn";
std::string Next() { return std::string(Net::RoomInfo(NextKey)); }
void SetNext(const std::string& film) {
  if (film != Next()) Net::SetRoomInfo(NextKey, film.empty() ? RoomValue() : RoomValue(film));
}

void WriteRoom(const CutscenePlayer::RoomFilm& film) {
  Net::SetRoomInfo(CutscenePlayer::RoomKey, film.id.empty() ? RoomValue() : RoomValue(Record::Write(film)));
}

// Cut short: what is left of its deeds is done before the others hear that it is over.
void EndForAll() {
  SetNext({});
  if (now->film.id.empty()) return;
  if (now->everybodys.run) now->everybodys.run->SkipToEnd();
  WriteRoom({});
}

void StartFilm(const std::string& id) {
  if (!QueltCutscene::Get(id)) return;
  if (now->everybodys.run && now->film.id != id) now->everybodys.run->SkipToEnd();
  WriteRoom({.id = id, .t0 = QueltPresent::Now() + CutscenePlayer::Lead});
}

// A page that starts with its room shows its film when there is something to see.
void StartOnceSeen() {
  const std::string next = Next();
  if (next.empty()) return;
  if (const auto asked = now->asked.find(next); asked != now->asked.end()) asked->second = QueltPresent::Now();
  if (!Net::Decides() || UI::QueltLoadingCover::IsShowing || (*CutscenePlayer::Waits)()) return;
  StartFilm(next);
  SetNext({});  // afterwards: it plays all the time
}

// ---- what happens in each frame

// What everybody sees: scripts may ask after it was begun or stopped, and before the frame ends.
CutscenePlayer::RoomFilm ForAll() {
  const std::string_view text = Net::RoomInfo(CutscenePlayer::RoomKey);
  if (text == now->text) return now->film;
  return text.empty() ? CutscenePlayer::RoomFilm() : Record::Read<CutscenePlayer::RoomFilm>(text).OrDefault();
}

void ReadRoom() {
  const std::string_view text = Net::RoomInfo(CutscenePlayer::RoomKey);
  if (text == now->text) return;
  const CutscenePlayer::RoomFilm before = std::exchange(now->film, ForAll());
  now->text = text;
  if (before.id == now->film.id && before.t0 == now->film.t0) return;
  const std::string showing = std::exchange(now->showing, ShowingOf(now->film.id, now->film.t0));
  now->everybodys = {};
  if (before.id.empty() || before.id == now->film.id) return;  // begun anew: it ends once
  const QueltCutscene* film = QueltCutscene::Get(before.id);
  const bool early = film && Since(before.t0) < film->block().length - AlmostOver;
  if (now->asked.erase(before.id)) (*CutscenePlayer::Ended)(before.id, early);
  (*CutscenePlayer::EndedForAll)(before.id, showing);
}

// Works from the room's value alone, so that the next device to decide goes on where this one has stopped.
void RunForAll() {
  if (now->film.id.empty() || !Net::Decides() || Net::Reconnecting || (*Net::NotReady)()) {
    now->everybodys = {};
    return;
  }
  Run& running = now->everybodys;
  if (!running.run) {
    const QueltCutscene* film = QueltCutscene::Get(now->film.id);
    if (!film) {
      if (Since(now->film.t0) > BeginsWithin) WriteRoom({});
      return;
    }
    running.run = std::make_unique<CutsceneRun>(film->block(), now->film.done);
  }
  const float time = Since(now->film.t0);
  if (time < TooFarAhead || time >= running.run->film().length) {
    running.run->Advance(time);
    EndForAll();
  } else if (running.run->Advance(time)) {
    now->film.done = running.run->done();
    WriteRoom(now->film);
  }
}

// ---- for some people

// Run by the device that has started them, and by the one that decides if it goes. Of the room: its number and the
// film.
using OwnFilms = RoomEntries<CutscenePlayer::RoomFilm>;
constexpr std::string_view OwnKey = "cso.";
PerRun<Own<OwnFilms>> ownFilms;

std::string OwnName(int32_t actor, const std::string& film) { return std::to_string(actor) + "." + film; }

void NoteOwn(const CutscenePlayer::RoomFilm& film) {
  if (Net::Online()) Net::Request(AskNoteOwn, film);
}

void HearOwn(RoomPlayer* by, const CutscenePlayer::RoomFilm& film) {
  if (!by || !QueltCutscene::Get(film.id)) return;
  if (film.t0)
    (*ownFilms)->Put(OwnName(by->actor, film.id), film);
  else
    (*ownFilms)->Remove(OwnName(by->actor, film.id));
}

void TakeFromWhoIsGone() {
  if ((*ownFilms)->all().empty() || !Net::Online() || !Net::Decides()) return;
  const auto all = (*ownFilms)->all();
  for (const auto& [name, film] : all) {
    const RoomPlayer* by = Net::Find(Numbers::ParseInt(name.substr(0, name.find('.'))).value_or(0));
    if (by && !Net::IsAway(by)) continue;
    RoomTable changes;
    (*ownFilms)->Remove(changes, name);
    if (const QueltCutscene* known = QueltCutscene::Get(film->id)) {
      (*ownFilms)->Put(changes, OwnName(Net::Me()->actor, film->id), *film);
      now->own[film->id] = {film->t0, std::make_unique<CutsceneRun>(known->block(), film->done)};
    }
    Net::SetRoomInfo(changes);
  }
}

// Back after a dropped line: another device may have gone on with them.
void DropWhatOthersTook() {
  std::erase_if(now->own, [](const auto& one) { return !(*ownFilms)->Find(OwnName(Net::Me()->actor, one.first)); });
}

void RunOwn() {
  TakeFromWhoIsGone();
  if (now->own.empty() || Net::Reconnecting) return;
  std::vector<std::string> over;
  for (auto& [id, running] : now->own) {
    const float time = Since(running.t0);
    if (running.run->Advance(time)) NoteOwn({.id = id, .t0 = running.t0, .done = running.run->done()});
    if (time < running.run->film().length) continue;
    running.run->SkipToEnd();
    over.push_back(id);
  }
  for (const std::string& id : over) {
    now->own.erase(id);
    NoteOwn({.id = id});
    (*CutscenePlayer::Ended)(id, false);
    (*CutscenePlayer::EndedForSome)(id);
  }
}

// A film for the person here alone: if this program ends in the middle of it, the next one goes on.
void KeepOwn(const std::string& id, int64_t t0 = 0) {
  ForPeople::Keep(TellPlay, id, t0 ? Record::Write(CutscenePlayer::RoomFilm{.id = id, .t0 = t0}) : "");
}

void Watch(const std::string& id, int64_t t0, bool everyone) {
  QueltCutscene* film = QueltCutscene::Get(id);
  if (!film) return;
  const float time = Since(t0);
  if (time < TooFarAhead || (time > LateFrom && time > film->block().length - WorthSeeing)) {
    everyone ? void(now->seen.insert(ShowingOf(id, t0))) : KeepOwn(id);
    return;
  }
  if (now->view && now->view->id() == id && now->view->t0() == t0) return;
  if (now->view) now->view->Finish(CutsceneView::End::Replaced);
  now->view = Make<CutsceneView>(*film, t0, everyone);
  now->view->Begin();
  if (!everyone) KeepOwn(id, t0);
}

// Latecomers start the film once they see the room, at the time it has reached by then.
void WatchWhatIsOn() {
  if (UI::QueltLoadingCover::IsShowing) return;
  if (!now->wish.id.empty()) {
    const CutscenePlayer::RoomFilm wish = std::exchange(now->wish, {});
    Watch(wish.id, wish.t0, false);
  }
  const CutscenePlayer::RoomFilm& film = now->film;
  const auto shown = [&] { return now->view && now->view->id() == film.id && now->view->t0() == film.t0; };
  if (!film.id.empty() && !shown() && !now->seen.contains(now->showing)) Watch(film.id, film.t0, true);
  if (!now->view || !now->view->everyone() || shown()) return;
  const bool over = now->view->Time() > now->view->block().length - AlmostOver;
  now->view->Finish(over ? CutsceneView::End::Over : CutsceneView::End::Early);
}

void AskedInVain() {
  std::vector<std::string> vain;
  for (const auto& [id, since] : now->asked) {
    if (now->film.id != id && Since(since) > BeginsWithin) vain.push_back(id);
  }
  for (const std::string& id : vain) {
    now->asked.erase(id);
    (*CutscenePlayer::Ended)(id, true);
  }
}

// A narrator who speaks right after a film still belongs to it: windows wait for the last word.
void HearNarrator() {
  constexpr double Pause = 1;  // seconds
  const double time = Clock::RealTime();
  if (now->view || (time < now->toldUntil && time < *QueltPresent::DuckUntil)) now->toldUntil = time + Pause;
}

// ---- messages

void OnPlayForMe(RoomPlayer*, const CutscenePlayer::RoomFilm& film) {
  now->wish = film;
  if (!film.t0) now->wish.t0 = QueltPresent::Now();
}

void OnSkipForAll(RoomPlayer*, const std::string& id) {
  if (now->film.id == id) EndForAll();
}

bool MayPlay(const RoomPlayer* by) { return by == Net::Me() || QueltPlayers::ByScript(by, {"present_cutscene"}); }
bool MayStop(const RoomPlayer* by) { return QueltPlayers::ByScript(by, {"present_stop"}); }

}  // namespace

// After everything else has moved: then the camera films a frame as it is.
class CutsceneTicker final : public Component {
 public:
  static constexpr int Order = 900;
  void OnLateFrame() override { CutscenePlayer::Tick(); }
};

void CutscenePlayer::Tick() {
  StartOnceSeen();
  ReadRoom();
  RunForAll();
  RunOwn();
  AskedInVain();
  WatchWhatIsOn();
  FilmSounds::Fetch();
  HearNarrator();
  if (now->view) Own<CutsceneView>(now->view)->Update();
}

// ---- for scripts and editors

float CutscenePlayer::Play(std::string_view name, const People& people) {
  const QueltCutscene* film = QueltCutscene::Get(name);
  if (!film) return 0;
  const std::string id = film->Id();
  if (!people) {
    now->asked[id] = QueltPresent::Now();
    Net::Request(AskPlay, id);
    return film->block().length;
  }
  const RoomFilm showing{.id = id, .t0 = QueltPresent::Now() + Lead};
  now->own[id] = {showing.t0, std::make_unique<CutsceneRun>(film->block())};
  NoteOwn(showing);
  Net::Notice(TellPlay, showing, *people);
  return film->block().length;
}

void CutscenePlayer::StopForEveryone() {
  if (Net::Decides())
    EndForAll();
  else if (!now->film.id.empty() || !Next().empty())
    Net::Request(AskStop);
  if (!Net::Online() && now->view) now->view->Finish(CutsceneView::End::Early);
}

bool CutscenePlayer::IsPlaying(std::string_view name) {
  const QueltCutscene* film = QueltCutscene::Get(name);
  if (!film) return false;
  const bool alone = now->view && !now->view->everyone() && now->view->id() == film->Id();
  return alone || now->own.contains(film->Id()) || ForAll().id == film->Id() || Next() == film->Id();
}

Task<> CutscenePlayer::UntilEnded(std::string name, Cancel cancel) {
  const QueltCutscene* film = QueltCutscene::Get(name);
  if (!film) co_return;
  const std::string id = film->Id();
  const float longest = film->block().length + Patience + BeginsWithin;
  const auto plays = [&] { return now->asked.contains(id) || now->own.contains(id) || now->film.id == id; };
  for (int64_t from = QueltPresent::Now(); plays() || Next() == id;) {
    if (Next() == id) from = QueltPresent::Now();
    if (Since(from) > longest) co_return;
    co_await NextFrame(cancel);
  }
}

std::string_view CutscenePlayer::Watching() { return now->view ? std::string_view(now->view->id()) : ""; }
bool CutscenePlayer::ScreenUp() { return now->view && now->view->HasScreen(); }

// ---- for the view

void CutscenePlayer::AskSkip(CutsceneView& view) {
  if (view.everyone() && Net::Online() && QueltPlayers::HostsHere()) {
    Net::Request(AskSkipForAll, view.id());
  } else if (view.MaySkip()) {
    if (view.film()) view.film()->OnSkipped(Net::Me());
    view.Finish(CutsceneView::End::Skipped);
  }
}

void CutscenePlayer::Done(CutsceneView& view, bool skippedHere) {
  if (view.everyone()) now->seen.insert(ShowingOf(view.id(), view.t0()));
  const std::string id = view.id();
  if (!view.everyone()) KeepOwn(id);
  if (now->view == &view) now->view = nullptr;
  if (skippedHere) (*Skipped)(id);
}

void CutscenePlayer::Boot() {
  FilmSight::Boot();
  FilmSounds::Boot();
  Net::OnNotice(TellPlay, &OnPlayForMe, &MayPlay);
  Net::KeepUntilHeard(TellPlay);
  ForPeople::HearAgain(TellPlay);
  Net::OnRequest(AskPlay, +[](RoomPlayer*, const std::string& id) { SetNext(id); }, &MayPlay);
  Net::OnRequest(AskStop, +[](RoomPlayer*, const std::string&) { EndForAll(); }, &MayStop);
  Net::OnRequest(AskSkipForAll, &OnSkipForAll, &QueltPlayers::IsHostOrMaster);
  ownFilms = Make<OwnFilms>(std::string(OwnKey));
  Net::OnRequest(AskNoteOwn, &HearOwn, &MayPlay);
  Net::InRoomChanged->Listen(Action<bool>([](bool in) {
    if (!in) now->own.clear();
    if (in && Net::Rejoined) DropWhatOthersTook();
    if (in && !Net::Rejoined) now->seen.clear();
  }));
  // Also while it is about to begin: what else comes to everybody waits its turn.
  const auto watches = [] {
    return now->view || (Net::Decides() && !Next().empty()) ||
           (!now->film.id.empty() && !now->seen.contains(now->showing));
  };
  ScreenBusy::With->Add(watches);
  ScreenTurns::Held->Add([] { return Clock::RealTime() < now->toldUntil; });
  QueltWorldClicks::covered->Add(watches);
  QueltEditPresenter::covered->Add(watches);  // whoever drags something lets go of it
  Scenes::Kept().Add("QueltCutscenes").Add<CutsceneTicker>();
}

}  // namespace Quelt::Creator
