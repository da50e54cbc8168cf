/*
 * Shows a phone call in two stages on one modal. The constructor builds the ringing card, and a
 * small component on its canvas calls Move in each frame, which animates the ring and gives up
 * when the time is over. Answer empties the card, builds the talk and starts a coroutine that says
 * the lines one after another. Close ends either stage just once. answeredAt_ tells the stages
 * apart (below zero: still ringing), and closing_ tells the coroutine, after each wait, that the
 * card is gone.
 */
#include "app/activity/present/CallCard.h"

#include <limits>

#include "app/activity/present/QueltPresent.h"
#include "app/interface/kit/ClockText.h"
#include "app/interface/kit/QueltPaper.h"
#include "app/interface/kit/QueltSprites.h"
#include "app/interface/panels/PlayPaper.h"
#include "app/interface/panels/SaidLine.h"
#include "app/interface/sound/QueltAudio.h"
#include "base/Text.h"
#include "engine/scene/Clock.h"
#include "engine/scene/Waits.h"

namespace Quelt::Creator {

using Factory = UI::QueltUIFactory;

namespace {

constexpr int CanvasOrder = 29004;
constexpr float Width = 440, RingVolume = 0.8f, SaidLetters = 22;  // as what people say who are here
constexpr Color Green{0.204f, 0.78f, 0.349f, 1}, White{1, 1, 1, 1};
constexpr float RingsFor = 45;                           // seconds
constexpr float Round = 3, Burst = 0.4f, Second = 0.6f;  // seconds: the phone rings twice in each round

// How far into a ring of the phone a moment is; none between them.
std::optional<float> InBurst(float time) {
  // A ring lasts 0.4 seconds, and the second one begins after 0.6: a moment of 0.7 is 0.1 into it,
  // while 0.5 and 2 fall into silence.
  if (time < Burst) return time;
  return time > Second && time < Second + Burst ? std::optional(time - Second) : std::nullopt;
}

std::shared_ptr<const SoundData> Tone() {
  // 66150 samples at 22050 a second are 3 seconds, exactly one Round, so the looped clip keeps the
  // rhythm without a gap of its own.
  constexpr int Rate = 22050, Count = 66150;
  constexpr float Low = 440, High = 480, Tremolo = 20;  // Hz
  auto sound = std::make_shared<SoundData>(SoundData{1, Rate, std::vector<float>(Count)});
  for (int i = 0; i < Count; ++i) {
    const float time = static_cast<float>(i) / Rate;
    const std::optional<float> since = InBurst(time);
    if (!since) continue;
    const auto wave = [&](float pitch) { return std::sin(2 * Pi * pitch * time); };
    // Two waves of 0.22 reach 0.44 at most, and the tremolo moves them between half and full
    // strength. Each ring fades in over 0.02 seconds and out over its last 0.05, as a hard edge
    // would click.
    sound->samples[static_cast<size_t>(i)] = 0.22f * (wave(Low) + wave(High)) * (0.75f + 0.25f * wave(Tremolo)) *
                                             Clamp01(*since / 0.02f) * Clamp01((Burst - *since) / 0.05f);
  }
  return sound;
}

}  // namespace

class CallPulse final : public Component {
 public:
  Ref<CallCard> card;
  void OnFrame() override {
    if (card) card->Move();
  }
};

// A blank caller gets a general name. Without givesUp the deadline is infinity, which no clock
// passes, so Move needs no second case.
CallCard::CallCard(std::string_view caller, std::vector<NarrationLine> lines, bool givesUp)
    : caller_(Text::IsBlank(caller) ? QueltLoc::Get("call.unknown") : Text::Trim(caller)),
      lines_(std::move(lines)),
      givesUpAt_(givesUp ? Clock::RealTime() + RingsFor : std::numeric_limits<double>::infinity()) {
  modal_ = CreatorUI::MakeModal("QueltCall", "", Width, 0, false, CanvasOrder);
  PlayPaper::Under(*modal_);
  modal_->InPlay();
  modal_->head->node().SetActive(false);
  modal_->body->node().Get<ColumnLayout>()->SetAlign(Align::UpperCenter);
  modal_->canvas->node().Add<CallPulse>([this](CallPulse& pulse) { pulse.card = Ref<CallCard>(this); });
  modal_->Closing.Listen(this, [this] {
    if (answeredAt_ >= 0) Close();  // a phone that rings goes on until somebody answers
  });
  Ring();
  modal_->Show(true);
}

CallCard::~CallCard() {
  if (saying_) saying_->Stop();
}

// ---- ringing

void CallCard::Ring() {
  AddFace();
  status_ = CreatorUI::Label(*modal_->body, "call.incoming", TextRole::BodyStrong, ColorRole::Success);
  status_->SetAlign(AlignX::Center, AlignY::Middle);
  QueltButton& answer = CreatorUI::Button(*modal_->footer, "call.answer", ButtonVariant::Success, "call",
                                          {this, &CallCard::Answer}, ControlSize::Large);
  answer.node().name = "Answer";
  Factory::FillWidth(answer);
  static PerRun<Own<SoundClip>> tone;
  if (!*tone) tone = SoundClip::Made("QueltRingtone", Tone);
  Node& canvas = modal_->canvas->node();
  ring_ = canvas.Add<SoundSource>([](SoundSource& source) {
    source.clip = *tone;
    source.loop = true;
    source.volume = RingVolume;
  });
  canvas.Add<UI::QueltAudioSourceBus>();
  ring_->Play();
}

Image& CallCard::AddDisc(Node& parent, const char* name, Color colour, float size) {
  Image& disc = Factory::Rect(parent, name).node().Add<Image>();
  disc.pointerTarget = false;
  disc.SetSprite(UI::QueltSprites::Circle(static_cast<int>(size))).SetColor(colour);
  disc.box().SetAnchors({0.5f, 0.5f}).SetSize({size, size}).SetAnchoredPosition({});
  return disc;
}

void CallCard::AddLetters(Node& parent, float size, float high) {
  Image& round = AddDisc(parent, "Round", UI::QueltPaper::At(parent, ColorRole::SurfaceRaised), size);
  const std::string initials = Letters(caller_);
  // An icon stands in when the name is hardly longer than its initials: "Bo" has two letters and
  // the initial "B", so 2 <= 1 + 1, while "Anna" gets its "A".
  if (Text::Length(caller_) <= Text::Length(initials) + 1) {
    CreatorUI::Icon(round, "person", size / 2).box().SetAnchors({0.5f, 0.5f});  // "V." beside "V." says it twice
    return;
  }
  ::Label& letters = CreatorUI::Words(round, initials, TextRole::Heading);
  letters.node().Get<UI::QueltThemedText>()->keepAuthoredSize = true;
  letters.SetTags(false).SetSize(high).SetWrap(false).SetAlign(AlignX::Center, AlignY::Middle);
  letters.box().Fill();
}

void CallCard::AddFace() {
  constexpr float Height = 112, Disc = 96, Badge = 34;
  Node& face = Factory::Rect(*modal_->body, "Face").node();
  Factory::Size(face, Disc, Height);
  pulse_ = AddDisc(face, "Pulse", Green.WithAlpha(0.45f), Disc);
  AddLetters(face, Disc, 30);
  Image& badge = AddDisc(face, "Ringing", Green, Badge);
  badge.box().SetAnchoredPosition({36, -32});
  Image& icon = CreatorUI::Icon(badge, "ring_volume", 20);
  icon.node().Get<UI::QueltThemedImage>();
  icon.SetColor(White);
  icon.box().SetAnchors({0.5f, 0.5f}).SetSize({20, 20}).SetAnchoredPosition({});
  badge_ = badge.node();
  CreatorUI::Words(*modal_->body, caller_, TextRole::Heading)
      .SetTags(false)
      .SetWrap(true)
      .SetAlign(AlignX::Center, AlignY::Middle);
}

// Short words such as "of" don't count, but "J." does.
std::string CallCard::Letters(std::string_view name) {
  // Blanks and hyphens both part a name: "J. Smith-Lee" becomes "J.", "Smith" and "Lee", and gives
  // "JL" from the first and the last.
  std::vector<std::string> all;
  for (const std::string& word : Text::Split(name, " ")) {
    for (std::string& part : Text::Split(word, "-")) {
      if (!part.empty()) all.push_back(std::move(part));
    }
  }
  std::vector<std::string> kept;
  std::ranges::copy_if(all, std::back_inserter(kept),
                       [](const std::string& part) { return Text::Length(part) >= 3 || part.ends_with('.'); });
  // With nothing but short words, as in "Al Bo", all of them count after all and give "AB"; a name
  // without any part ends as "?".
  if (kept.empty()) kept = std::move(all);
  if (kept.empty()) return "?";
  const auto first = [](const std::string& part) {
    std::string letter;
    Text::Add(letter, Text::Upper(*Text::Characters(part).begin()));
    return letter;
  };
  return kept.size() == 1 ? first(kept[0]) : first(kept.front()) + first(kept.back());
}

// ---- talking

// As what people say who are here.
void CallCard::AddLine() {
  constexpr float Face = 48;  // as beside all that is said
  Image& plate = Factory::Panel(*modal_->body, "Line", ColorRole::Surface, 0);
  Factory::FillWidth(plate.node());
  Factory::Column(plate, 0, {});
  SaidLine& line = SaidLine::On(plate.node(), SaidLetters);
  plate.SetColor({0, 0, 0, 0});  // the card is of the same paper
  line.SetWho(caller_);
  // Faces are optional: without a source, or when it has none for this caller, the initials take
  // the first place in the row.
  const auto& faces = *FaceDisc::FaceOf;
  if (!faces || !faces(caller_, FaceDisc::Looks::Calm)) {
    Box& face = Factory::Rect(*plate.node().Child("Said"), "Letters");
    face.node().SetIndex(0);
    Factory::Size(face, Face, Face);
    AddLetters(face.node(), Face, 18);
  }
  words_ = line.words();
  words_->SetText("...");
  status_ = CreatorUI::Words(*words_->node().parent(), "", TextRole::BodySmall, ColorRole::TextSecondary);
  status_->SetEvenDigits(true);
}

void CallCard::Answer() {
  if (answeredAt_ >= 0) return;
  // Set before the body is cleared: from here on Move takes its other branch and no longer touches
  // the pulse and the badge, which are about to go.
  answeredAt_ = Clock::RealTime();
  ring_->Stop();
  CreatorUI::Clear(*modal_->body);
  CreatorUI::Clear(*modal_->footer);
  modal_->KeepRoomInSight();  // from now on it's a talk like others, and no alarm
  MoveToFoot();
  AddLine();
  QueltButton& hangUp = CreatorUI::Button(*modal_->footer, "call.hangUp", ButtonVariant::Danger, "call_end",
                                          {this, &CallCard::Close}, ControlSize::Large);
  hangUp.node().name = "HangUp";
  Factory::FillWidth(hangUp);
  Move();
  Talk().Forget();
}

// All that is said stands there. It grows upwards, so that more lines don't move the button.
void CallCard::MoveToFoot() const {
  constexpr float FromEdge = 24;
  Box& card = *modal_->card;
  Tween::StopAll(card);  // it may still be coming in
  card.SetAnchors({0.5f, 0}).SetPivot({0.5f, 0}).SetAnchoredPosition({0, FromEdge});
}

Task<> CallCard::Talk() {
  constexpr float Silence = 2.5f;  // seconds before the caller hangs up
  // A line isn't begun while the card is out of sight. Without lines, the caller hangs up after
  // the silence.
  for (const NarrationLine& line : lines_) {
    while (!closing_ && IsAway()) co_await RealSeconds(0.2f);
    if (closing_) co_return;
    co_await Say(line);
    if (closing_) co_return;
  }
  co_await RealSeconds(Silence);
  if (!closing_) Close();
}

Task<> CallCard::Say(NarrationLine line) {
  constexpr float Pause = 0.4f;  // seconds
  const std::string language = QueltLoc::Language();
  words_->SetText(line.text.Get(language));
  const Own<DialogueSaying> begun = co_await DialogueVoice::Say(
      {.character = {}, .line = line, .language = language, .who = caller_, .colour = White});
  // The card may have closed while the voice was being made ready. Close had no saying_ to stop
  // for this line then, so it is stopped here.
  if (closing_) {
    begun->Stop();
    co_return;
  }
  saying_ = begun;
  // A voice without a length of its own is timed by LengthOf instead; 3 seconds of speech hold the
  // next line back for 3.4.
  const float seconds = begun->length > 0 ? begun->length : QueltPresent::LengthOf(line);
  QueltPresent::Duck(seconds);
  co_await RealSeconds(seconds + Pause);
}

// A film has put it away.
bool CallCard::IsAway() const { return modal_ && modal_->canvas && !modal_->canvas->enabled(); }

void CallCard::Close() {
  if (std::exchange(closing_, true)) return;
  // A listener of Closed may let go of the last owner, so the card holds itself until this method
  // returns.
  const Own<CallCard> keep(this);
  if (saying_) saying_->Stop();
  modal_ = nullptr;
  Closed();
}

// ---- each frame

void CallCard::Move() {
  const double now = Clock::RealTime();
  if (answeredAt_ >= 0) {
    const std::string words = QueltLoc::Get("call.onLine", {ClockText::TwoDigit(now - answeredAt_)});
    if (status_ && status_->text() != words) status_->SetText(words);
    return;
  }
  // The deadline moves along with the time out of sight: a card hidden for 10 seconds gives up
  // after 55 instead of 45.
  if (IsAway()) givesUpAt_ += Clock::RealDelta();  // nobody could answer it
  // Returns at once, as Close has let go of the modal whose canvas carries the ring used below.
  if (now > givesUpAt_) return Close();
  ring_->volume = IsAway() ? 0 : RingVolume;
  constexpr float Pulse = 1.2f, Swing = 14;  // seconds, degrees
  // Runs from 0 to 1 every 1.2 seconds: halfway, the disc is 1.225 times its size and its alpha is
  // down to 0.225.
  const float phase = static_cast<float>(std::fmod(now, Pulse)) / Pulse;
  pulse_->node().SetLocalScale(One * (1 + 0.45f * phase));
  pulse_->SetColor(Green.WithAlpha((1 - phase) * 0.45f));
  const bool shakes = InBurst(static_cast<float>(std::fmod(now, Round))).has_value();
  // The remainder is taken in double before the cast, as a float would lose the fine steps of a
  // clock that has run for long.
  const float angle = shakes ? std::sin(static_cast<float>(std::fmod(now * 60, 2 * Pi))) * Swing : 0;
  badge_->SetLocalRotation(Quaternion::Euler({0, 0, angle}));
}

}  // namespace Quelt::Creator
