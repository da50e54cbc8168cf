/*
 * Shows the player here their scores as pills, plates for what changed, news of badges and a card.
 * Most events just set stale_, and the next OnFrame answers them with one Refresh, however many
 * there were. Refresh builds the pills first, then compares each score with last_, raises what
 * changed and refills the card if it is open. A score missing from last_ is only noted, which is
 * why Forget empties that map. ShowChange sets changing_, and FadeChanges runs each frame until no
 * plate is left.
 */
#include "app/activity/results/ScoreHud.h"

#include "app/activity/dialogues/QueltDialogues.h"
#include "app/activity/objectives/QueltObjectives.h"
#include "app/activity/players/QueltPlayers.h"
#include "app/activity/players/RoleDesk.h"
#include "app/activity/quizzes/QuizRuns.h"
#include "app/activity/results/QueltGauges.h"
#include "app/activity/scoring/ScoreEvents.h"
#include "app/interface/focus/EditMode.h"
#include "app/interface/focus/EditPointer.h"
#include "app/interface/kit/ProgressBar.h"
#include "app/interface/kit/QueltPaper.h"
#include "app/interface/notices/QueltTooltip.h"
#include "app/interface/notices/ScreenNews.h"
#include "app/interface/notices/ScreenPieces.h"
#include "app/interface/notices/ScreenPlaces.h"
#include "app/interface/panels/CloseButton.h"
#include "app/interface/panels/CreatorUI.h"
#include "app/interface/panels/PlayPaper.h"
#include "app/interface/screen/DeviceManager.h"
#include "app/interface/screen/QueltPhoneSize.h"
#include "app/room/wrist/QueltWristMenu.h"
#include "base/Text.h"
#include "engine/input/Keyboard.h"
#include "engine/interface/canvas/Layout.h"
#include "engine/scene/Clock.h"
#include "engine/scene/Scene.h"

namespace Quelt::Creator {

using Factory = UI::QueltUIFactory;
using Net = QueltCreatorNet;
using Score = QueltScore;
using UI::ScreenNews, UI::ScreenPlace, UI::ScreenPlaces;

namespace {
// Scores beyond these get no pill or no tile, but Refresh still follows them and raises their
// changes.
constexpr size_t MostPills = 3, MostTiles = 4;
constexpr double ChangeSeconds = 1.6;

// Negative points count as well. A talk with points switched on but zero on each reply has nothing
// to give.
bool HasPoints(const DialogueDef& dialogue) {
  return dialogue.settings.points && std::ranges::any_of(dialogue.nodes, [](const DialogueNode& node) {
           return std::ranges::any_of(node.replies, [](const DialogueReply& reply) { return reply.points != 0; });
         });
}

// Something here counts by itself: tasks, a quiz that was started, a talk.
bool CanEarn() {
  // Without rules from ScoreEvents nothing that happens could count, so the rest isn't looked at.
  if (ScoreEvents::Rules(Score::Setup()).empty()) return false;
  const DialogueRun* talk = QueltDialogues::Current();  // also one that has ended, and in another room
  return std::ranges::any_of(QueltObjectives::Present(),
                             [](const QueltObjectives* list) { return !list->block().tasks.empty(); }) ||
         !QuizRuns::All().empty() || (talk && talk->State() != DialogueRun::Phase::Ended && HasPoints(*talk->Def));
}
}  // namespace

// ---- whether there is anything to see

std::vector<const ScoreDef*> ScoreHud::Shown() {
  // Keeps the setup's order: with the first, second, fourth and fifth score marked onHud, the
  // fifth is left out. The pointers lead into the setup and are for use at once; a Pill therefore
  // keeps the score's id instead.
  std::vector<const ScoreDef*> shown;
  for (const ScoreDef& score : Score::Setup().scores) {
    if (score.onHud && shown.size() < MostPills) shown.push_back(&score);
  }
  return shown;
}

// What a gauge on the screen shows needs no pill, but one stays: it opens the card.
std::vector<const ScoreDef*> ScoreHud::Pills() {
  std::vector<const ScoreDef*> all = Shown(), rest = all;
  const std::vector<QueltGauges::Seen> gauges = QueltGauges::Mine();
  std::erase_if(rest, [&](const ScoreDef* score) {
    return std::ranges::count(gauges, QueltGauges::Seen{.score = score->id, .character = {}}) > 0;
  });
  // With pills A, B and C and a gauge for B, A and C remain. If gauges cover the three of them,
  // the full list comes back, so there is still something to press.
  return rest.empty() ? all : rest;
}

bool ScoreHud::InUse() {
  const ScoringSetup& setup = Score::Setup();
  if (setup.used || !setup.rules.empty() || !setup.badges.empty() || setup.scores.size() > 1 || CanEarn()) return true;
  // A setup with just one score and nothing that gives points still counts as used once its value
  // has left the start.
  return std::ranges::any_of(setup.scores, [](const ScoreDef& score) { return Score::Get(score.id) != score.start; });
}

// InUse comes last as it may have to go through objectives, quizzes and talks.
bool ScoreHud::Live() {
  return Net::Online() && !Score::Setup().scores.empty() && Score::Visibility().own == ScoringSetup::Live && InUse();
}

// ---- what it hears

void ScoreHud::Boot() {
  Scenes::Kept().Add("QueltScoreHud").Add<ScoreHud>();
  Score::BadgeEarned->Listen(Action<const std::string&>(&Toast));
  QueltWristMenu::AddStatus("score", "flag", &OnWrist);
}

void ScoreHud::OnCreate() {
  instance_ = this;
  // Lets the news know while a change is on show. FadeChanges does the reverse and holds changes
  // back while news are seen.
  ScreenNews::GainShows->Add([this] { return changing_; });
  // Two answers to events: stale redraws and keeps last_, so differences show as gains or losses;
  // forget drops last_ as well.
  const Action<> forget(this, &ScoreHud::Forget), stale(this, [this] { stale_ = true; });
  Net::PlayerChanged->Listen(this, &ScoreHud::HearPlayer);
  teams_->Changed.Listen(this, [this](auto&&...) { stale_ = true; });
  room_->Changed.Listen(stale);
  // After a rejoin last_ is kept, so what changed in the meantime still shows as a change.
  Net::InRoomChanged->Listen(Action<bool>(this, [this](bool) {
    if (!*Net::Rejoined) Forget();
  }));
  QueltPlayers::SetupChanged->Listen(forget);
  QueltObjectives::Changed->Listen(stale);
  QueltDialogues::Started->Listen(Action<DialogueRun&>(this, [this](DialogueRun&) { stale_ = true; }));
  QuizRuns::Changed->Listen(Action<const QuizRunState&, const QuizRunState*>(
      this, [this](const QuizRunState&, const QuizRunState*) { stale_ = true; }));
  QueltGauges::Changed->Listen(stale);
  UI::QueltLoc::Changed().Listen(stale);
}

// Forgets the last scores: in another room, or with another person or setup, the next ones aren't shown as gains.
void ScoreHud::Forget() {
  last_.clear();
  stale_ = true;
}

void ScoreHud::HearPlayer(RoomPlayer* player, const RoomTable& changes) {
  // Null passes this test and is treated like a change of the player here.
  if (player && player != Net::Me()) {
    // Others change one's place.
    if (IsOpen() && changes.Find(Score::ScoresKey)) stale_ = true;
    return;
  }
  // Tested before the other keys: another team can bring other scores, and their difference from
  // the old ones was not earned.
  if (changes.Find(RoleDesk::Team)) return Forget();
  for (const char* key : {Score::ScoresKey, Score::SkillsKey, Score::BadgesKey, RoleDesk::Role}) {
    if (changes.Find(key)) stale_ = true;
  }
}

void ScoreHud::OnFrame() {
  // The flag is cleared before Refresh, not after it, so that a listener of RaiseChanged who makes
  // things stale again gets another Refresh in the next frame.
  if (std::exchange(stale_, false)) Refresh();
  if (changing_) FadeChanges();
  if (!Keyboard::Present() || DeviceManager::IsMobile() || DeviceManager::IsHeadset()) return;
  // The key is tested first, which spares the dearer Live in nearly all frames. Typing and editing
  // keep the letter for themselves.
  if (!Keyboard::WentDown("p", Key::P) || EditMode::IsOn() || Editing::EditTypingFocus::Active() || !Live()) return;
  IsOpen() ? Close() : Open();
}

void ScoreHud::Refresh() {
  // In a headset the list is empty, so BuildPills clears what is there; OnWrist tells the scores
  // instead.
  const bool live = Live() && !DeviceManager::IsHeadset();
  const std::vector<const ScoreDef*> shown = live ? Pills() : std::vector<const ScoreDef*>();
  BuildPills(shown);
  // Goes through the whole setup and not just the pills, since RaiseChanged is also due for scores
  // that aren't on the screen.
  for (const ScoreDef& score : Score::Setup().scores) {
    const float now = Score::Get(score.id);
    // At first sight now is stored and nothing is raised. Later the old value is swapped for the
    // new one: with 10 stored and 12.5 now, by is 2.5.
    const auto [known, fresh] = last_.try_emplace(score.id, now);
    const float by = now - std::exchange(known->second, now);
    // The margin grows with the value, to pass over the rounding of floats: at 1000 a difference
    // up to 0.001 is ignored. At 0 the margin is 0, so a fall to zero still counts.
    if (fresh || std::abs(by) <= std::abs(now) * 1e-6f) continue;
    Score::RaiseChanged(score.id, "me", by, "");
    const auto pill = std::ranges::find(pills_, score.id, &Pill::score);
    if (pill != pills_.end()) ShowChange(*pill, by);
  }
  for (Pill& pill : pills_) {
    const ScoreDef* score = Score::Setup().Score(pill.score);
    if (!score || !pill.value) continue;
    const float value = Score::Get(pill.score);
    std::string words = Words(*score, value);
    // Text and bar are only touched when the words differ; a bar therefore moves when its rounded
    // percentage does.
    if (words == pill.words) continue;
    pill.value->SetText(words);
    pill.words = std::move(words);
    if (pill.bar) pill.bar->Set(score->Share(value));
  }
  if (IsOpen()) FillCard();
}

// ---- pills

void ScoreHud::BuildPills(const std::vector<const ScoreDef*>& shown) {
  // The key holds whatever a pill is built from: language, id, name, kind and colour. While it
  // stays the same the pills are kept, and with them the plates that are still fading.
  std::string key = UI::QueltLoc::Language();
  for (const ScoreDef* score : shown) key += "|" + score->id + ":" + score->Name() + ":" + score->shown + score->color;
  // A card may have been destroyed from outside; its reference is then empty and the pills are
  // built again despite an equal key.
  const bool gone = std::ranges::any_of(pills_, [](const Pill& pill) { return !pill.card; });
  if (!gone && key == built_) return;
  built_ = std::move(key);
  // pills_ must be empty before the new ones are added, as its size gives each card its order.
  for (const Pill& pill : std::exchange(pills_, {})) {
    if (pill.card) DestroyNow(pill.card->node());
  }
  const std::string tip = UI::QueltLoc::Get("score.pill.tip", {Keyboard::Label(Keyboard::Printing("p"))});
  for (const ScoreDef* score : shown) {
    UI::ScreenCard& card =
        ScreenPlaces::Add(ScreenPlace::Scores, "Score_" + score->id, static_cast<int>(pills_.size()));
    Node& body = card.body();
    ::Label& name = CreatorUI::Words(body, score->Name(), TextRole::BodySmall, ColorRole::TextPrimary);
    name.SetWrap(false).SetTags(false);
    Pill pill{.score = score->id, .card = card};
    if (score->shown == ScoreDef::Bar) {
      pill.bar = UI::ProgressBar::Add(body, "Track").SetColor(score->Colour());
      Factory::Size(*pill.bar, 70, -1, 0);
    }
    // Left empty on purpose: pill.words is empty too, so the loop in Refresh finds a difference
    // and fills in text and bar.
    pill.value = CreatorUI::Words(body, "", TextRole::BodyStrong);
    pill.value->SetWrap(false);
    auto& button = body.Add<Button>();
    button.clicked.Listen(Action<>(&ScoreHud::Open));
    UI::QueltTooltipTarget::Explain(&button, {})->SetText(tip);
    pills_.push_back(std::move(pill));
  }
}

// A small plate under the pill. What changes while it is there is added up.
void ScoreHud::ShowChange(Pill& pill, float by) {
  if (!pill.card) return;
  if (!pill.change) {
    Image& plate = Factory::Panel(pill.card->node(), "Change", ColorRole::Surface, 13);
    CreatorUI::Loose(plate.node());
    plate.pointerTarget = false;
    const bool isTablet = UI::QueltPhoneSize::IsTablet();
    // Tips and news begin right below. On tablets, they have the room to make way for it.
    const float up = isTablet ? -4 : DeviceManager::IsMobile() ? 7 : 2;
    // The plate hangs by its top edge from the bottom of the pill. A positive up lets it overlap
    // the pill a little, the -4 of tablets leaves a gap.
    plate.box().SetAnchors({0.5f, 0}).SetPivot({0.5f, 1}).SetAnchoredPosition({0, up}).SetSizeDelta({64, 26});
    ::Label& words = CreatorUI::Words(plate.node(), "", TextRole::BodyStrong);
    CreatorUI::Loose(words.node());
    Factory::Stretch(words.box());
    words.SetWrap(false).SetAlign(AlignX::Center, AlignY::Middle).pointerTarget = false;
    plate.node().Need<Group>();
    if (isTablet) UI::ScreenPieces::Add(plate.box(), {.rank = UI::ScreenRank::Standing});
    pill.change = plate.box();
  }
  const double now = Clock::RealTime();
  // A gain of 2 and one of 3 a second later show as +5. Once ChangeSeconds have passed since the
  // last change, the sum starts anew.
  pill.sum = now - pill.since < ChangeSeconds ? pill.sum + by : by;
  pill.since = now;
  // Counts on the label being the plate's first child, so nothing may be put before it.
  auto& words = *pill.change->node().children().front()->Get<::Label>();
  words.SetText(Change(pill.sum));
  CreatorUI::Tone(words, pill.sum > 0 ? ColorRole::Success : ColorRole::Danger);
  pill.change->SetSizeDelta({std::max(54.0f, words.Preferred().x + 24), 26});
  pill.change->node().SetActive(true);
  changing_ = true;
}

// Right below them begin the news: those that are there are read first.
void ScoreHud::FadeChanges() {
  // Cleared first and set again by each plate that still has time left; when none has, OnFrame
  // stops calling this.
  changing_ = false;
  const bool wait = ScreenNews::AreSeen();
  for (Pill& pill : pills_) {
    if (!pill.change || !pill.change->node().active()) continue;
    // Moving the start along keeps the full time for later: the plate stays invisible now and gets
    // its 1.6 seconds once the news are gone.
    if (wait) pill.since = Clock::RealTime();
    // Above one second the plate is opaque, so it stands for 0.6 seconds and then fades: with 0.4
    // left, alpha is 0.4.
    const auto left = static_cast<float>(pill.since + ChangeSeconds - Clock::RealTime());
    pill.change->node().Get<Group>()->SetAlpha(wait ? 0 : std::clamp(left, 0.0f, 1.0f));
    if (left <= 0)
      pill.change->node().SetActive(false);
    else
      changing_ = true;
  }
}

// ---- badges

void ScoreHud::Toast(const std::string& id) {
  const BadgeDef* badge = Score::Setup().Badge(id);
  if (!badge || Score::Visibility().own == ScoringSetup::Nothing) return;
  // The badge is copied into the action, since the plate may be filled later, when the setup it
  // came from has been replaced.
  ScreenNews::Show(ScreenNews::Badge, [badge = *badge](Node& plate) {
    Box& row = CreatorUI::Row(plate, "BadgeToast", 14);
    BadgeIcon(row, badge, 48, true);
    Box& words = CreatorUI::Column(row, "Words", 2);
    Factory::Size(words, -1, -1, 0);
    Factory::Size(row, -1, -1, 0);
    Paint(CreatorUI::Overline(words, "score.badge.earned"), UI::QueltPaper::Legible(words, badge.Colour()));
    CreatorUI::Words(words, badge.Name(), TextRole::Subheading).SetWrap(false).SetTags(false);
  });
}

std::string ScoreHud::OnWrist() {
  if (!Live() || EditMode::IsOn()) return {};
  std::vector<std::string> all;
  // Uses the same choice as the pills on the screen, so gauges thin out this line as well.
  for (const ScoreDef* score : Pills()) all.push_back(score->Name() + " " + Words(*score, Score::Get(score->id)));
  return Text::Join(all, "  ·  ");
}

// ---- the card

bool ScoreHud::IsOpen() { return instance_ && instance_->card_ && instance_->card_->IsShown(); }

void ScoreHud::Close() {
  if (IsOpen()) instance_->card_->Show(false);
}

void ScoreHud::Open() {
  if (!instance_) return;
  // A reference to the member, so the card made below is kept and the next Open only fills it
  // again.
  Own<CreatorModal>& card = instance_->card_;
  if (!card) {
    card = CreatorUI::MakeModal("QueltScoreCard", "score.card.title", DeviceManager::IsMobile() ? 720.0f : 560.0f, 0,
                                true, CreatorUI::ModalOrder - 1);
    PlayPaper::Under(*card);
    card->InPlay();
    card->Closing.Listen(Action<>(&ScoreHud::Close));
    CreatorUI::Spring(*card->footer);
    CloseButton(*card->footer, Action<>(&ScoreHud::Close));
  }
  instance_->FillCard();
  card->Show(true);
}

// Needs card_ to exist, which holds for both callers. The body is emptied and built anew each
// time, so nothing in it may be kept by reference.
void ScoreHud::FillCard() {
  Node& body = *card_->body;
  CreatorUI::Clear(body);
  const ScoringSetup& setup = Score::Setup();
  Box& tiles = CreatorUI::Row(body, "Scores", 10);
  // Takes the first scores of the setup, whether or not they are marked onHud.
  for (const ScoreDef& score : setup.scores | std::views::take(MostTiles))
    Tile(tiles, Words(score, Score::Get(score.id)), score.Name());
  if (!setup.skills.empty()) CreatorUI::Overline(body, "score.card.skills");
  for (const SkillDef& skill : setup.skills) SkillBar(body, skill, Score::Skill(skill.id));
  if (!setup.badges.empty()) Badges(body, setup.badges, Score::Badges(), 48);
  PlaceLine(body, When::Playing);
}

}  // namespace Quelt::Creator
