/*
 * Shows a film in a large window with a play button, a seek bar, a clock and a volume slider. Open
 * builds it once around its owner, and from then on OnFrame does the work: it fits the card, gets
 * the film ready, shows its state and handles the seek bar. Letting go of the bar sets lands_,
 * Land turns that into a seek, and Follow holds the bar at seekTo_ until the film gets there. The
 * owner or its film may vanish at any time, so both are looked up anew each frame, and the window
 * closes without them.
 */
#include "app/space/media/FilmWindow.h"

#include <cmath>

#include "app/interface/kit/ClockText.h"
#include "app/interface/kit/QueltIconSprites.h"
#include "app/interface/kit/QueltPaper.h"
#include "app/interface/kit/QueltUIFactory.h"
#include "app/interface/notices/ScreenPlaces.h"
#include "app/interface/panels/CreatorModal.h"
#include "app/interface/panels/CreatorUI.h"
#include "app/interface/panels/LargeView.h"
#include "app/interface/panels/ViewingFrame.h"
#include "app/interface/screen/QueltFingerSize.h"
#include "app/interface/screen/QueltOverlay.h"
#include "app/interface/screen/QueltPhoneSize.h"
#include "app/interface/widgets/BarWord.h"
#include "app/space/elements/RuntimeMadeObject.h"
#include "app/space/media/AudioAndVideoPlayer.h"
#include "app/space/media/QueltElementTraits.h"
#include "app/space/media/QueltFilmStill.h"
#include "app/space/media/QueltSpaceVideo.h"
#include "engine/scene/Clock.h"

using namespace Quelt::UI;
using Factory = QueltUIFactory;
using Quelt::Creator::ViewingFrame;

namespace {

constexpr Vector2 CardSize{1280, 800};
constexpr float Near = 0.75f;  // seconds from where it was sent
constexpr float HeadOnPhones = 100, BesideOnPhones = 255;

// The corners of phones are round, and palms lie there.
float Side() { return QueltPhoneSize::IsPhone() ? 56 : ViewingFrame::Side; }
float TransportHeight() { return QueltPhoneSize::IsPhone() ? 84 : 64; }  // what thumbs press is higher

void Widths(Node& widget, float width, float height) { Factory::Size(widget, width, height, 0, 0); }

}  // namespace

void FilmWindow::Open(QueltVideoGrow& owner) {
  // There is one Instance, so a window that is still open goes before the next is made.
  Close();
  Canvas& canvas = MakeOverlay("QueltVideoWindow", 30450);
  QueltFingerSize::On(canvas);
  // The owner is set while the component is being added, because Build and OnFrame need it.
  auto& window = canvas.node().Add<FilmWindow>([&](FilmWindow& made) { made.owner_ = owner; });
  Instance = &window;
  canvas.node().Add<LargeView>([](LargeView& view) { view.close = &FilmWindow::Close; });
  window.Build();
  owner.Film()->failed.Listen(&window, [at = &window](std::string) { at->broken_ = true; });
  // Run once at once, so that the size, the picture and the play button are right from the start.
  window.OnFrame();
}

void FilmWindow::Close() {
  if (FilmWindow* open = Instance.Get()) Destroy(open->node());
  Instance = static_cast<FilmWindow*>(nullptr);
}

void FilmWindow::OnDestroy() {
  FilmPlayer* film = owner_ ? owner_->Film() : nullptr;
  auto* still = film ? film->node().Get<QueltFilmStill>() : nullptr;
  // Stops the film only if Prepare opened it for this window and nobody has used it since. One
  // that plays, stands at 30 s or is being worked on by its still is left alone.
  const bool isAtRest = film && !film->playing() && film->time() == 0 && !(still && still->Working());
  if (opened_ && isAtRest) film->Stop();  // its picture stays
}

std::string FilmWindow::Said(double seconds) { return ClockText::Minutes(seconds); }

// ---- building it

void FilmWindow::Build() {
  const ViewingFrame frame = ViewingFrame::Build(node(), owner_->Title(), Action<>(&FilmWindow::Close));
  frame.card.SetAnchors({0.5f, 0.5f}).SetPivot({0.5f, 0.5f}).SetAnchoredPosition({}).SetSize(CardSize);
  card_ = frame.card;
  (*Quelt::Creator::CreatorModal::Covers)(frame.head);
  Node& card = frame.card.node();
  if (QueltPhoneSize::IsPhone()) LayHeadBeside(frame);
  Box& screen = Factory::Rect(card, "Screen");
  // The screen takes the height that the head, the divider and the transport leave over.
  Factory::Size(screen, -1, 100, 1, 1);
  screen_ = screen;
  Box& film = Factory::Rect(screen, "Film");
  film.SetAnchors({0.5f, 0.5f}).SetPivot({0.5f, 0.5f});
  picture_ = film.node().Add<TextureImage>([](TextureImage& made) { made.pointerTarget = false; });
  notice_ = Factory::Text(screen, "Notice", TextRole::Body, "film.unavailable", "", Align::MiddleCenter);
  Factory::Stretch(notice_->box());
  notice_->node().SetActive(false);
  Factory::Divider(card);
  BuildTransport(card);
}

// On phones, a film is as high as the screen. Its name and the cross lie beside it.
void FilmWindow::LayHeadBeside(const ViewingFrame& frame) {
  Quelt::Creator::CreatorUI::Loose(frame.head);
  frame.head.SetAnchors({0, 1}, {1, 1}).SetPivot({0.5f, 1}).SetSizeDelta({0, HeadOnPhones}).SetAnchoredPosition({});
  frame.head.node().Get<RowLayout>()->SetPadding({Side(), Side(), 0, 0});
  Widths(frame.title, BesideOnPhones - Side() - ViewingFrame::Side, -1);
  frame.title.SetWrap(true).SetMaxLines(2);
  Quelt::Creator::CreatorUI::Spring(frame.head);
  // The spring comes in as the last child. At index 1 it stands right behind the first and pushes
  // the rest to the far side.
  frame.head.node().children().back()->SetIndex(1);
  frame.card.node().Child("HeadLine")->SetActive(false);
}

Vector2 FilmWindow::SizeOf(Vector2 shape) const {
  constexpr float Margin = 24;
  // The smaller ratio keeps the whole picture inside. While the room is still smaller than the
  // margins, the size is 0 rather than negative.
  const auto fit = [&](Vector2 room) { return std::max(std::min(room.x / shape.x, room.y / shape.y), 0.0f); };
  const Vector2 room = screen_->size();
  if (!QueltPhoneSize::IsPhone()) return shape * fit(room - Vector2{Margin, Margin});
  // A wide one lies below them.
  return shape * std::max(fit(room - Vector2{2 * BesideOnPhones, 0}), fit(room - Vector2{0, 2 * HeadOnPhones}));
}

void FilmWindow::BuildTransport(Node& card) {
  Box& row = Factory::Rect(card, "Transport");
  Factory::Row(row, QueltPhoneSize::IsPhone() ? 28 : 12, {Side(), Side(), 0, 0});  // knobs are larger on phones
  Factory::Size(row, -1, TransportHeight());
  QueltButton& play =
      Factory::IconButton(row, "Play", 0xE037, "look.play", ControlSize::Medium, ButtonVariant::Primary);
  const float side = QueltPhoneSize::IsPhone() ? 64 : 36;
  Widths(play, side, side);
  play.clicked.Listen(this, &FilmWindow::Toggle);
  play_ = play;
  seek_ = Factory::Slider(row, "Seek", 0);
  Factory::Size(*seek_, -1, 28, 1);
  clock_ = Factory::Text(row, "Clock", TextRole::Caption, "", "0:00 / 0:00", Align::MiddleRight);
  clock_->SetWrap(false);
  if (QueltPhoneSize::IsPhone()) {
    clock_->node().Get<QueltThemedText>()->keepAuthoredSize = true;
    clock_->SetSize(QueltPhoneSize::Letters(0));
  }
  Widths(*clock_, QueltPhoneSize::IsPhone() ? 160 : 96, 20);
  Widths(QueltIconSprites::Make(row, "Sound", "volume_up", 20, QueltPaper::At(row.node(), ColorRole::TextMuted)), 20,
         20);
  const auto* media = owner_->node().Get<QueltElementTraits>();
  const FilmPlayer* film = owner_->Film();
  // The slider starts from the same source that it changes below: the element's local gain if
  // there is one, else the film's own volume.
  const float gain = media ? media->LocalGain() : film && film->source ? film->source->volume : 1;
  Slider& volume = Factory::Slider(row, "Volume", gain);
  Widths(volume, 150, 28);
  volume.changed.Listen(Action<float>(this, [this](float gain) {
    // Looked up at each change, because the owner may be gone by then.
    if (auto* heard = owner_ ? owner_->node().Get<QueltElementTraits>() : nullptr) return heard->SetLocalGain(gain);
    const FilmPlayer* film = owner_ ? owner_->Film() : nullptr;
    if (film && film->source) film->source->volume = gain;
  }));
}

// ---- using it

// On a small screen, too, its buttons are seen. If it only takes a little, the microphone keeps its place beside it. A
// phone's screen belongs to the film.
void FilmWindow::Fit() {
  constexpr float Margin = 16, Microphone = 108, Little = 0.95f;
  const Vector2 screen = node().Need<Box>().size(), room = screen - Vector2{2 * Margin, 2 * Margin};
  if (QueltPhoneSize::IsPhone()) return (void)card_->SetSize(screen);
  // A screen of 1366 by 768 allows 0.92 by its height. Keeping 108 free on both sides allows
  // 0.898, which is more than 95% of that, so 0.898 is taken. At 1000 by 800 it would be 0.61
  // against 0.76, too great a loss, and the card keeps 0.76.
  float share = std::min({1.0f, room.x / CardSize.x, room.y / CardSize.y});
  if (const float beside = (screen.x - 2 * Microphone) / CardSize.x; beside > Little * share)
    share = std::min(share, beside);
  // Before the first layout the screen may have no size, and a scale of zero or less is not set.
  if (share <= 0 || card_->node().localScale().x == share) return;
  card_->node().SetLocalScale(One * share);
  BarWord::Fit(*card_->node().Child("Head"));
}

// Also one that nobody has played on this device yet: it shows its first picture, and how long it is.
void FilmWindow::Prepare(FilmPlayer& film) {
  if (film.IsPrepared()) {
    const bool hasPicture = film.target && !film.target->Ended();
    // An opened film can lack a picture while it is paused. Sending it to where it already is
    // makes it draw one; while that seek runs, it isn't sent again.
    if (!hasPicture && film.width() > 0 && !film.playing() && !film.seeking()) film.SetTime(film.time());
    return;
  }
  auto* still = film.node().Get<QueltFilmStill>();
  // After a failure it isn't opened again each frame. OnFrame clears broken_ once the film is
  // prepared after all.
  if (broken_ || (still && still->Working())) return;  // a still closes it again
  if (still) still->Abandon();
  // Remembered for OnDestroy, which closes again only what was opened here.
  opened_ = true;
  film.Prepare();
}

void FilmWindow::Toggle() {
  FilmPlayer* film = owner_ ? owner_->Film() : nullptr;
  if (!film) return;
  // The widest reach comes first: the element, then the shared player, then the film's own player,
  // and the bare film last. Land picks its way in the same order.
  if (auto* element = owner_->node().Get<RuntimeMadeObject>()) return element->SetMediaPlaying(!film->playing());
  if (auto* shared = owner_->node().Get<AudioAndVideoPlayer>())
    return film->playing() ? shared->Pause() : shared->Play();
  if (film->playing()) return film->Pause();
  auto* own = film->node().Get<QueltSpaceVideo>();
  own ? own->Play() : film->Play();
}

void FilmWindow::OnFrame() {
  FilmPlayer* film = owner_ ? owner_->Film() : nullptr;
  // Close destroys this window's node, so nothing may follow it here.
  if (!film) return Close();
  Fit();
  broken_ = broken_ && !film->IsPrepared();
  Prepare(*film);
  // A film that plays in spite of an earlier failure shows its picture, not the notice.
  const bool fails = broken_ && !film->playing();  // else it is tried once more
  notice_->node().SetActive(fails);
  picture_->node().SetActive(!fails);
  if (film->target) {
    if (picture_->texture() != film->target) picture_->SetTexture(film->target);
    picture_->box().SetSize(
        SizeOf({static_cast<float>(film->target->width()), static_cast<float>(film->target->height())}));
  }
  // runs_ begins at -1, which is neither playing nor paused, so the first frame sets the picture
  // in either case.
  if (const int runs = film->playing(); std::exchange(runs_, runs) != runs)
    play_->ShowPicture(runs ? "pause" : "play_arrow");
  // True in the one frame in which the bar was held before and no longer is. lands_ then stays set
  // until Land can carry it out.
  if (std::exchange(scrubs_, seek_->held()) && !scrubs_) lands_ = true;
  // Land comes before Follow, because it reads the bar that Follow sets to the film's time.
  if (lands_) Land();
  Follow();
}

void FilmWindow::Land() {
  const double length = owner_->Film()->length();
  const auto* still = owner_->Film()->node().Get<QueltFilmStill>();
  // Without a length, the bar's place can't be turned into seconds.
  if (length <= 0 || (still && still->Working())) return;  // soon: a still ends where the film begins
  lands_ = false;
  // The bar at 0.25 of a film of 120 s sends it to 30 s.
  seekTo_ = length * seek_->value();
  seekUntil_ = Clock::RealTime() + SeekPatience;
  if (auto* element = owner_->node().Get<RuntimeMadeObject>())
    element->SetMediaTime(static_cast<float>(seekTo_));
  else if (auto* shared = owner_->node().Get<AudioAndVideoPlayer>())
    shared->Seek(seekTo_);
  else
    owner_->Film()->SetTime(seekTo_);
}

// Until the film is where it was sent, the bar stays there.
void FilmWindow::Follow() {
  const double length = owner_->Film()->length();
  double now = owner_->Film()->time();
  // The wait ends when the film is within 0.75 s of the goal, or after SeekPatience if it doesn't
  // get there. Without it, the bar would jump back to the old time until the seek takes hold.
  if (seekTo_ >= 0 && (std::abs(now - seekTo_) < Near || Clock::RealTime() >= seekUntil_)) seekTo_ = -1;
  if (seekTo_ >= 0) now = seekTo_;
  // While the bar is held, the clock tells where letting go would lead: half of 200 s reads as 100
  // s.
  if (scrubs_) now = length * seek_->value();
  if (!scrubs_ && length > 0) seek_->SetQuietly(static_cast<float>(now / length));
  const std::string said = Said(now) + " / " + Said(length);
  if (clock_->text() != said) clock_->SetText(said);
}
