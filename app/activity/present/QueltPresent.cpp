/*
 * Sends cards, fades, teleports and lines as notices, and shows them on the device where they
 * arrive; music goes as a request and ends up in the room's info. The public methods look up the
 * piece and send its id, and the Arrive functions take it from there. Ages are reckoned on the
 * shared clock, waiting on this device's real time. Whatever has to wait remembers a counter
 * (cleared, arrived or said) and gives up if that has moved on meanwhile.
 */
#include "app/activity/present/QueltPresent.h"

#include <set>

#include "app/activity/characters/QueltCharacterSpeech.h"
#include "app/activity/dialogues/DialogueHud.h"
#include "app/activity/dialogues/DialogueVoice.h"
#include "app/activity/players/QueltPlayers.h"
#include "app/activity/present/PresentInput.h"
#include "app/activity/present/PresentMusic.h"
#include "app/activity/stage/PresentStage.h"
#include "app/blocks/language/ExecutableContext.h"
#include "app/blocks/language/SceneTargets.h"
#include "app/blocks/world/TeleportPlayer.h"
#include "app/interface/focus/ScreenBusy.h"
#include "app/interface/focus/ScreenTurns.h"
#include "app/interface/notices/ScreenNews.h"
#include "app/interface/notices/ScreenPlaces.h"
#include "app/interface/sound/QueltSubtitles.h"
#include "app/network/Multiplayer.h"
#include "base/Random.h"
#include "engine/scene/Clock.h"
#include "engine/scene/Scene.h"
#include "engine/scene/Waits.h"

namespace Quelt::Creator {

using Net = QueltCreatorNet;
using UI::QueltLoc, UI::QueltTheme;

namespace {

constexpr Color Gold{1, 0.82f, 0.4f, 1}, Night{0, 0, 0, 1};
constexpr const char *SayCard = "present.card", *SayFade = "present.fade", *SayTeleport = "present.tp",
                     *SayLine = "present.say", *SayClick = "present.click", *AskMusic = "present.music";

// ---- what the devices tell each other

struct CardNews {
  std::optional<std::string> card;  // none: it goes
  std::optional<int64_t> sentAt;
  std::optional<std::string> run;  // who sent it waits for the click
  std::optional<bool> own;         // for some alone: it waits until nothing else has their screen
  FIELDS(Named("c", card), Named("t0", sentAt), run, own)
};
struct FadeNews {
  std::string colour = "#000000";
  float seconds = 1;
  bool towards = true;
  std::optional<std::string> page;
  FIELDS(Named("c", colour), Named("s", seconds), Named("to", towards), page)
};
struct LineNews {
  std::string line;
  std::optional<int64_t> sentAt;
  FIELDS(Named("l", line), Named("t0", sentAt))
};

// Offline the list of people is left out, and the news goes the same way as news for everybody.
template <class T>
void Send(const char* kind, const T& news, const QueltPresent::People& people) {
  if (people && Net::Online()) return Net::Notice(kind, news, *people);
  Net::Notice(kind, news);
}

// Seconds since something was sent.
float Age(const std::optional<int64_t>& sentAt) {
  // News without a time count as just sent, and a time slightly ahead of this device's clock gives
  // 0 instead of a negative age. 1500 ms make 1.5.
  return sentAt ? static_cast<float>(std::max(QueltPresent::Since(*sentAt), 0)) / 1000 : 0;
}

// ---- cards

PerRun<std::map<std::string, std::set<int32_t>>> clicks;  // by run: who has clicked the card away

// The last card here that somebody waits for.
struct Awaited {
  std::string run;
  // What ShowCard answered, so that the end of a run hides this card and not a newer one.
  int number = 0;
};
PerRun<Awaited> awaited;

PerRun<int> cleared{0};         // how often all cards were taken away
PerRun<double> saysUntil{0.0};  // real time: of the line that one hears now

bool IsSaying() { return Clock::RealTime() < *saysUntil; }

Task<> ShowOnceFree(int32_t sender, CardNews news);

// Without a card, or with an empty id, the news take cards away: with a run just the card of that
// run, without one whatever is shown. Raising cleared also drops the cards that still wait in
// ShowOnceFree.
void ArriveCard(RoomPlayer* by, const CardNews& news) {
  PresentStage& stage = PresentStage::Get();
  if (news.card.value_or("").empty()) {
    if (!news.run) {
      ++*cleared;
      return stage.HideCard();
    }
    if (news.run == awaited->run) stage.HideCard(awaited->number);
    return;
  }
  const CardDef* card = QueltPresent::Pieces().Card(*news.card);
  if (!card) return;
  // Two reasons to wait: a card for some alone finds the screen busy, or a card that fills the
  // screen would cover a line that is being heard.
  if ((news.own.value_or(false) && ScreenBusy::Now()) || (card->FillsScreen() && IsSaying()))
    return ShowOnceFree(by ? by->actor : 0, news).Forget();
  // A card of 5 seconds that arrives 2 seconds late stays for 3; after 6 seconds it isn't shown at
  // all. One that waits for a click is shown however old the news are.
  const float left = card->seconds - Age(news.sentAt);
  if (!card->untilClicked && left < 0) return;
  const int32_t sender = by ? by->actor : 0;
  const std::string run = news.run.value_or("");
  // Keeps the sender's number and not the pointer, as they may have left by the time of the click.
  // Then nobody waits for it and nothing is sent. Offline there is nobody to find, and the click
  // is sent all the same.
  const int number = stage.ShowCard(*card, left, card->untilClicked, Action<>([sender, run] {
    RoomPlayer* waits = Net::Find(sender);
    if (!run.empty() && (waits || !Net::Online())) Net::Notice(SayClick, run, waits);
  }));
  if (!run.empty()) awaited = Awaited{run, number};
  (*QueltPresent::Happened)("card", card->id);
}

// Waits for the screen first and for the line after it, then hands the card back to ArriveCard.
// The time is set anew, or the wait would count as age and use up the card's seconds. Without own
// it isn't held back a second time for a busy screen.
Task<> ShowOnceFree(int32_t sender, CardNews news) {
  const int before = *cleared;
  if (news.own.value_or(false)) co_await ScreenBusy::UntilFree();
  while (IsSaying()) co_await RealSeconds(0.1f);
  if (*cleared != before) co_return;
  news.sentAt = QueltPresent::Now();
  news.own.reset();
  ArriveCard(Net::Find(sender), news);
}

void ArriveClick(RoomPlayer* by, const std::string& run) {
  // Looks the run up without making it: a click that comes after the wait is over must not leave
  // an entry behind. Clicking twice counts once, as the numbers are kept in a set.
  if (const auto waiting = clicks->find(run); waiting != clicks->end()) waiting->second.insert(by ? by->actor : 0);
}

// A card that waits for clicks, from when it was shown until nobody waits for it any more.
class ClickRun {
 public:
  explicit ClickRun(const QueltPresent::People& people) : id(Secure::HexId().substr(0, 10)) {
    (*clicks)[id];
    for (const RoomPlayer* player : people ? *people : Net::Everyone()) asked_.push_back(player ? player->actor : 0);
    // Offline there is one to wait for, with the number 0 that ArriveClick notes for a click
    // without a player.
    if (!Net::Online()) asked_ = {0};
  }
  ~ClickRun() { clicks->erase(id); }
  ClickRun(const ClickRun&) = delete;
  const std::string id;

  // True while somebody who was asked hasn't clicked. Who has left no longer counts; who is
  // inactive counts only with alsoForAway.
  bool Waits(bool alsoForAway = true) const {
    const std::set<int32_t>& clicked = (*clicks)[id];
    return std::ranges::any_of(asked_, [&](int32_t actor) {
      const RoomPlayer* player = Net::Find(actor);  // none: they have left
      return !clicked.contains(actor) && (!Net::Online() || (player && (alsoForAway || !player->inactive)));
    });
  }

 private:
  std::vector<int32_t> asked_;
};

// ---- fades

// Whose script darkened the view. Without them nobody would clear it again.
struct Darkened {
  std::string page;
  int32_t by = 0;
};
PerRun<Darkened> darkened;

void ArriveFade(RoomPlayer* by, const FadeNews& news) {
  PresentStage::Get().Fade(QueltPresent::Colour(news.colour, Night), news.seconds, news.towards);
  // Only a view that stays dark needs an owner. Fading back forgets them, so a script that stops
  // later doesn't touch the view.
  darkened = news.towards ? Darkened{news.page.value_or(""), by ? by->actor : 0} : Darkened();
}

void LiftVeil() {
  darkened = Darkened();
  PresentStage::Get().Lift();
}

void OnPageStopped(const std::string& page) {
  // The page is also empty when nothing is dark or the sender gave none, so an empty id must not
  // count as a match.
  if (!page.empty() && darkened->page == page) LiftVeil();
}

void OnPlayerLeft(RoomPlayer& player) {
  if (player.actor == darkened->by) LiftVeil();
}

// Moves the player while the view is dark: dark after 0.4 seconds, the move at 0.45, clear again
// from 0.7 to 1.2. If the target isn't found, the view still clears. It leaves darkened alone,
// since it ends its own fade.
Task<> ArriveTeleport(std::string target) {
  constexpr float Out = 0.4f, In = 0.5f, Moment = 0.05f, Settle = 0.25f;  // seconds
  PresentStage::Get().Fade(Night, Out, true);
  co_await RealSeconds(Out + Moment);
  if (Node* thing = SceneTargets::Find(target)) TeleportPlayer::To(*thing);
  co_await RealSeconds(Settle);
  PresentStage::Get().Fade(Night, In, false);
}

// ---- lines

PerRun<Own<DialogueSaying>> saying;
PerRun<int> said{0}, arrived{0};  // count them: an older one no longer begins

// While somebody talks with the person here, it waits, and for a while if they read or watch something else. A film
// that begins meanwhile goes on from there: what was to be said before it comes too late.
Task<> ArriveLine(NarrationLine line) {
  constexpr double Patience = 20;  // seconds
  const int turn = ++*arrived;
  const double end = Clock::RealTime() + Patience;
  const auto waits = [end] {
    const bool isElsewhere =
        (*UI::ScreenPlaces::WindowOpen)() || PresentStage::HasScreen() || (*UI::ScreenNews::FilmPlays)();
    // An open dialogue holds the line back without limit; windows, the stage and films do so for
    // 20 seconds at most.
    return DialogueHud::IsOpen() || (Clock::RealTime() < end && isElsewhere);
  };
  bool hadFilm = (*UI::ScreenNews::FilmPlays)();
  while (turn == *arrived && waits()) {
    co_await RealSeconds(0.2f);
    const bool hasFilm = (*UI::ScreenNews::FilmPlays)();
    // Only a film that begins during the wait drops the line. One that was already running when
    // the line arrived merely delays it, as hadFilm starts out true.
    if (!std::exchange(hadFilm, hasFilm) && hasFilm) co_return;
  }
  if (turn == *arrived) co_await QueltPresent::SayHere(std::move(line));
}

// ---- music

void ChangeMusic(RoomPlayer*, const MusicCue& cue) {
  // Writes the whole state into the room's info instead of playing anything itself. Lower and
  // Restore start from the present state and keep its startedAt, so the track isn't begun again;
  // Stop leaves a state without a track.
  MusicState state = MusicState::Now();
  const float fade = std::clamp(cue.fade, 0.0f, 10.0f);
  if (cue.action == MusicCue::Stop) {
    state = {.startedAt = QueltPresent::Now()};
  } else if (cue.action == MusicCue::Lower || cue.action == MusicCue::Restore) {
    if (!state.track) return;
    state.low = cue.action == MusicCue::Lower;
  } else {
    const MusicTrack* track = QueltPresent::Pieces().Track(cue.track);
    // An unknown track, or one without a sound file, leaves the music as it was.
    if (!track || track->url.empty()) return;
    state = {.track = track->id,
             .url = track->url,
             .name = track->name,
             .startedAt = QueltPresent::Now(),
             .volume = Clamp01(cue.volume),
             .duck = Clamp01(cue.duck),
             .loop = cue.loop};
  }
  state.fade = fade;
  Net::SetRoomInfo(MusicState::Key, Record::Write(state));
  (*QueltPresent::Happened)("music", cue.action + ":" + cue.track);
}

void OnRoom(bool) {
  if (*Net::Rejoined) return;
  ++*cleared;  // what still waited for its turn belongs to the room that was left
  ++*arrived;
  if (!PresentStage::Exists()) return;
  QueltPresent::Hush();
  PresentStage::Get().HideCard();
  PresentStage::Get().Lift();
}

}  // namespace

// ---- for others

float QueltPresent::Card(const std::string& id, const People& people, const std::string& run) {
  const CardDef* card = Pieces().Card(id);
  if (!card) return 0;
  // Only cards for named people wait for a free screen; one for everybody is shown even if the
  // screen is busy.
  const std::optional<bool> own = people ? std::optional(true) : std::nullopt;
  Send(SayCard, CardNews{id, Now(), run.empty() ? std::nullopt : std::optional(run), own}, people);
  return card->untilClicked ? 0 : card->seconds;
}

// A timed card is simply waited out, with 0.35 seconds more. One that is clicked away ends when
// nobody is left to click, after 20 seconds, or 3 seconds after the last moment when somebody
// active still had to. If the last active player clicks at second 5 and only an inactive one
// remains, it ends at about second 8.
Task<> QueltPresent::CardAndWait(std::string id, People people, Cancel cancel) {
  constexpr float Gone = 0.35f, Longest = 20, ForAway = 3, Look = 0.1f;  // seconds
  const CardDef* card = Pieces().Card(id);
  if (!card) co_return;
  if (!card->untilClicked) {
    co_await RealSeconds(Card(id, people) + Gone, cancel);
    co_return;
  }
  const ClickRun run(people);
  Card(id, people, run.id);
  const double deadline = Clock::RealTime() + Longest;
  double here = Clock::RealTime();  // somebody for whom it waits was
  while (run.Waits() && Clock::RealTime() < std::min(deadline, here + ForAway)) {
    co_await RealSeconds(Look, cancel);
    if (run.Waits(false)) here = Clock::RealTime();
  }
  // Somebody hasn't clicked: the card is taken from their screen by its run, which spares a card
  // that came after it.
  if (run.Waits()) Send(SayCard, CardNews{.run = run.id}, people);
}

void QueltPresent::Fade(Color colour, float seconds, bool towards, const People& people, const std::string& page) {
  Send(SayFade,
       FadeNews{QueltTheme::ToHex(colour.WithAlpha(1)), seconds, towards,
                page.empty() ? std::nullopt : std::optional(page)},
       people);
}

void QueltPresent::TeleportWithFade(const std::string& target, const People& people) {
  if (!target.empty()) Send(SayTeleport, target, people);
}

float QueltPresent::Narrate(const std::string& id, const People& people) {
  const NarrationLine* line = Pieces().Line(id);
  if (!line) return 0;
  Send(SayLine, LineNews{id, Now()}, people);
  return LengthOf(*line);
}

void QueltPresent::Music(const MusicCue& cue) { Net::Request(AskMusic, cue); }
std::string QueltPresent::MusicNow() {
  const MusicState state = MusicState::Now();
  return PresentMusic::IsOver(state) ? "" : state.track.value_or("");
}

// ---- on this device alone

Task<> QueltPresent::SayHere(NarrationLine line, bool forceSubtitles) {
  constexpr float Longer = 0.3f;  // seconds
  Hush();
  const int turn = *said;
  const std::string language = QueltLoc::Language();
  QueltCharacter* speaker = line.speaker == NarrationLine::Narrator ? nullptr : QueltCharacter::Get(line.speaker);
  const std::string who = speaker ? speaker->Name() : QueltLoc::Get("present.narrator");
  const Own<DialogueSaying> begun = co_await DialogueVoice::Say(
      {.character = Ref<QueltCharacter>(speaker), .line = line, .language = language, .who = who, .colour = Gold});
  if (turn != *said) {
    begun->Stop();
    co_return;
  }
  saying = begun;
  // From here IsSaying holds back cards that fill the screen.
  saysUntil = Clock::RealTime() + begun->length;
  Duck(begun->length);
  const bool reads = line.subtitles != NarrationLine::Hidden && UI::QueltSubtitles::On();
  // Being forced or marked Always beats the player's setting, and being forced also beats Hidden.
  if (forceSubtitles || reads || line.subtitles == NarrationLine::Always)
    PresentStage::Get().Subtitle(who, Gold, line.text.Get(language), begun->length + Longer);
  (*Happened)("line", line.id);
}

void QueltPresent::Hush() {
  // Also stops a line whose voice is still on its way and isn't in saying yet.
  ++*said;
  saysUntil = 0.0;
  if (*saying) (*saying)->Stop();
  saying = Own<DialogueSaying>();
  if (PresentStage::Exists()) PresentStage::Get().ClearSubtitle();
}

void QueltPresent::Duck(float seconds) {
  constexpr double Longer = 0.3;  // seconds
  // The later end wins, so a short voice doesn't cut a longer one off: with 10.0 set, one second
  // of voice at 8.0 would give 9.3, and 10.0 stays.
  DuckUntil = std::max(*DuckUntil, Clock::RealTime() + seconds + Longer);
}

// Tries three sources in turn: the recording in the player's language, a recording in another
// language whose text reads the same, and the time it takes to read the words. A length counts as
// recorded only if there is a sound file with it.
float QueltPresent::LengthOf(const NarrationLine& line) {
  const auto recorded = [&](const std::string& language) {
    const auto sound = line.sound.find(language);
    const auto seconds = line.seconds.find(language);
    return sound == line.sound.end() || sound->second.empty() || seconds == line.seconds.end() ? 0 : seconds->second;
  };
  const std::string language = QueltLoc::Language(), words = line.text.Get(language);
  if (const float own = recorded(language); own > 0) return own;
  for (const auto& [other, seconds] : line.seconds) {
    if (recorded(other) > 0 && line.text.Get(other) == words) return seconds;
  }
  return DialogueVoice::Reading(words);
}

Color QueltPresent::Colour(std::string_view text, Color otherwise) {
  return QueltTheme::TryHex(text).value_or(otherwise);
}

// ---- the clock

uint32_t QueltPresent::Now() { return static_cast<uint32_t>(Multiplayer::Client().Milliseconds()); }
// Subtracts without sign, so the clock may wrap between the two: from 4294967290 to 4 gives 10.
int32_t QueltPresent::Since(int64_t then) { return static_cast<int32_t>(Now() - static_cast<uint32_t>(then)); }

void QueltPresent::Boot() {
  Net::OnNotice(SayCard, &ArriveCard,
                [](const RoomPlayer* by) { return QueltPlayers::ByScript(by, {"present_card"}); });
  Net::OnNotice(SayFade, &ArriveFade,
                [](const RoomPlayer* by) { return QueltPlayers::ByScript(by, {"present_fade", "present_fade_in"}); });
  Net::OnNotice(
      SayTeleport, [](RoomPlayer*, const std::string& target) { ArriveTeleport(target).Forget(); },
      [](const RoomPlayer* by) { return QueltPlayers::ByScript(by, {"present_teleport_fade"}); });
  Net::OnNotice(
      SayLine,
      [](RoomPlayer*, const LineNews& news) {
        const NarrationLine* line = Pieces().Line(news.line);
        // A line isn't shortened like a card: it is told from its beginning or, once older than
        // its own length, not at all. One of 4 seconds is dropped after 5.
        if (line && Age(news.sentAt) <= LengthOf(*line)) ArriveLine(*line).Forget();
      },
      [](const RoomPlayer* by) { return QueltPlayers::ByScript(by, {"present_narrate"}); });
  // Anybody may click, as a click matters only to a run that is waiting here.
  Net::OnNotice(SayClick, &ArriveClick, &Net::Anybody);
  for (const char* kind : {SayCard, SayFade, SayTeleport, SayLine}) Net::KeepUntilHeard(kind);
  Net::OnRequest(AskMusic, &ChangeMusic,
                 [](const RoomPlayer* by) { return QueltPlayers::ByScript(by, {"present_music"}); });
  ScreenTurns::Held->Add(&IsSaying);
  Net::InRoomChanged->Listen(Action<bool>(&OnRoom));
  PageExecutionRegistry::OnPageStopped->Listen(Action<const std::string&>(&OnPageStopped));
  Net::PlayerLeft->Listen(Action<RoomPlayer&>(&OnPlayerLeft));
  // Voices that don't come through SayHere lower the music too: dialogue lines for their reading
  // time, characters' phrases for a flat 3 seconds.
  DialogueRun::LineHeard->Listen(Action<const DialogueDef&, const DialogueNode&>(
      [](const DialogueDef&, const DialogueNode& node) { Duck(DialogueVoice::Reading(node.text.Get())); }));
  QueltCharacterSpeech::Said->Listen(
      Action<QueltCharacter&, const CharacterPhrase&>([](QueltCharacter&, const CharacterPhrase&) { Duck(3); }));

  Node& node = Scenes::Kept().Add("QueltPresent");
  node.Add<PresentMusic>();
  node.Add<PresentInput>();
}

}  // namespace Quelt::Creator
