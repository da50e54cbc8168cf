/*
 * Plays the sound behind a link through a speaker that the caller provides, with a strip of
 * controls to show and change the place in it. Build makes the strip hidden, Set gives it a link
 * and shows it, and the first Play loads the sound, which then stays on the speaker until the link
 * changes. Where one stopped is kept by link in leftAt, outside the component: Pause and Seek
 * write it, Play and Draw read it. OnFrame redraws at intervals and notices the end.
 */
#include "app/activity/documents/DocRecording.h"

#include "app/files/pictures/CreatorSounds.h"
#include "app/interface/kit/ClockText.h"
#include "app/interface/notices/QueltToasts.h"
#include "engine/interface/controls/Slider.h"
#include "engine/scene/Clock.h"

namespace Quelt::Creator {

using Factory = UI::QueltUIFactory;

namespace {
constexpr double DrawEvery = 0.25, NearEnd = 0.1, LeastLeft = 0.05;  // seconds
PerRun<std::map<std::string, double>> leftAt;                        // by link
}  // namespace

DocRecording& DocRecording::Build(Node& row, SoundSource& speaker) {
  Box& strip = CreatorUI::Row(row, "Recording", 6, 36);
  DocRecording& made = strip.node().Add<DocRecording>();
  made.speaker_ = Ref(speaker);
  made.play_ =
      CreatorUI::IconButton(strip, "Play", "play_arrow", "docs.reader.audio.play.tip",
                            {&made, [&made] { made.Play().Forget(); }}, ControlSize::Medium, ButtonVariant::Primary);
  made.pause_ = CreatorUI::IconButton(strip, "Pause", "pause", "docs.reader.audio.pause.tip",
                                      {&made, &DocRecording::Pause}, ControlSize::Medium, ButtonVariant::Primary);
  Slider& seek = Factory::Slider(strip, "Seek", 0);
  Factory::Size(seek, 200, 28, 0);
  seek.changed.Listen(&made, &DocRecording::Seek);
  made.seek_ = seek;
  ::Label& time = CreatorUI::Words(strip, "", TextRole::Caption, ColorRole::TextSecondary);
  time.SetWrap(false).SetEvenDigits(true).SetAlign(AlignX::Left, AlignY::Middle);
  Factory::Size(time, 84, 22, 0);
  made.time_ = time;
  strip.node().SetActive(false);
  return made;
}

void DocRecording::Set(const std::string& link) {
  // The same link again interrupts nothing. For another one, Pause must come before link_ changes,
  // as it files the place under link_.
  if (link != link_) {
    Pause();
    link_ = link;
    speaker_->Stop();
    speaker_->clip = nullptr;
  }
  node().SetActive(!link.empty());
  if (!link.empty()) Draw();
}

Task<> DocRecording::Play() {
  const std::string link = link_;
  if (link.empty()) co_return;
  // Set before the wait, so that a Pause while the sound loads can take it back. The sound is then
  // kept but doesn't start.
  wanted_ = true;
  if (!speaker_->clip) {
    const Ref<DocRecording> self(*this);
    const Own<SoundClip> clip = co_await CreatorSounds::Load(link);
    // During the wait the strip may have gone, another link may have been set, or a second press
    // may have brought the clip already.
    if (!self || link != link_ || speaker_->clip) co_return;
    if (!clip) {
      if (std::exchange(wanted_, false)) UI::QueltToasts::ShowKey("docs.reader.audio.failed", UI::ToastKind::Error);
      co_return;
    }
    speaker_->clip = clip;
    const auto left = leftAt->find(link);
    if (left != leftAt->end())
      speaker_->SetTime(std::clamp(left->second, 0.0, std::max(clip->Seconds() - LeastLeft, 0.0)));
    if (!wanted_) co_return Draw();  // the window may be closed by now
  }
  speaker_->Play();
  Draw();
}

void DocRecording::Pause() {
  wanted_ = false;
  if (speaker_ && speaker_->playing()) {
    speaker_->Pause();
    (*leftAt)[link_] = speaker_->time();
  }
  Draw();
}

void DocRecording::Seek(float share) {
  if (!speaker_->clip) return;
  // Stops just short of the end: dragged fully to the right, a clip of 200 seconds goes to 199.8.
  speaker_->SetTime(std::clamp(static_cast<double>(share), 0.0, 0.999) * speaker_->clip->Seconds());
  (*leftAt)[link_] = speaker_->time();  // another document may be opened before it goes on
}

void DocRecording::Draw() {
  if (!speaker_) return;
  const bool playing = speaker_->playing();
  play_->node().SetActive(!playing);
  pause_->node().SetActive(playing);
  const auto left = leftAt->find(link_);
  const double length = speaker_->clip ? speaker_->clip->Seconds() : 0, at = speaker_->clip          ? speaker_->time()
                                                                             : left == leftAt->end() ? 0
                                                                                                     : left->second;
  // Quietly, so that moving the slider to follow the sound doesn't count as a Seek.
  seek_->SetQuietly(length > 0 ? static_cast<float>(std::clamp(at / length, 0.0, 1.0)) : 0);
  time_->SetText(ClockText::Minutes(at) + (length > 0 ? " / " + ClockText::Minutes(length) : ""));
}

void DocRecording::OnFrame() {
  if (::Clock::RealTime() < nextDraw_) return;
  nextDraw_ = ::Clock::RealTime() + DrawEvery;
  // A clip that stands still within 0.1 seconds of its end has played out. It goes back to the
  // start and its place is forgotten, so the next Play begins anew.
  if (speaker_->clip && !speaker_->playing() && speaker_->time() >= speaker_->clip->Seconds() - NearEnd) {
    speaker_->SetTime(0);
    leftAt->erase(link_);
  }
  Draw();
}

}  // namespace Quelt::Creator
