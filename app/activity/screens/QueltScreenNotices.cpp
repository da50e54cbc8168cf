/*
 * Puts words on a screen and calls people to it with a bell, a toast and a chime. Send shows the
 * content and then sends a Told, which Arrive handles on each device that gets it. The bells map
 * has at most one bell for each screen id; entries go when the bell reports back, when a clear or
 * a newer notice comes, or when the room changes without a rejoin.
 */
#include "app/activity/screens/QueltScreenNotices.h"

#include "app/activity/screens/ScreenBell.h"
#include "app/activity/screens/ScreenDesk.h"
#include "app/activity/screens/ScreenValues.h"
#include "app/interface/notices/PlayNotice.h"
#include "base/Text.h"
#include "engine/scene/Scene.h"
#include "engine/sound/SoundSource.h"

namespace Quelt::Creator {

using Net = QueltCreatorNet;
using UI::QueltLoc, UI::PlayNotice, UI::ToastKind;

namespace {

// One message for both uses: with clear set it takes the bell away, otherwise it brings one.
struct Told {
  std::string screen;
  std::optional<std::string> title;
  std::optional<bool> clear;
  FIELDS(Named("s", screen), Named("t", title), clear)
};

PerRun<std::map<std::string, Ref<ScreenBell>, std::less<>>> bells;
PerRun<Own<SoundClip>> chime;

void SendTo(const QueltScreenNotices::People& people, const Told& told) {
  // Offline a list of people is ignored, as in QueltObjectScreen::Show, so the notice still
  // arrives.
  if (people && Net::Online()) return Net::Notice(QueltScreenNotices::SayNotice, told, *people);
  Net::Notice(QueltScreenNotices::SayNotice, told);
}

// Two notes, the second one higher.
std::shared_ptr<const SoundData> Ring() {
  // 15435 samples at 22050 a second make 0.7 seconds.
  constexpr int Rate = 22050, Count = 15435;
  constexpr float Second = 0.18f;  // when it begins
  auto sound = std::make_shared<SoundData>(SoundData{1, Rate, std::vector<float>(Count)});
  for (int i = 0; i < Count; ++i) {
    // since starts again at 0 with the second note, so both fade alike. At 0.2 seconds it is 0.02:
    // the higher pitch, past its rise of 0.005 seconds. That rise starts each note from silence
    // and avoids a click.
    const float time = static_cast<float>(i) / Rate, since = time < Second ? time : time - Second;
    const float pitch = time < Second ? 784 : 1046.5f;
    sound->samples[static_cast<size_t>(i)] =
        std::sin(2 * Pi * pitch * time) * 0.3f * std::exp(-7 * since) * std::min(1.0f, since / 0.005f);
  }
  return sound;
}

void Chime() {
  // The clip and its source are made at the first chime and used again for the rest of the run.
  if (!*chime) chime = SoundClip::Made("QueltChime", Ring);
  static PerRun<Ref<SoundSource>> source;
  if (!*source) source = Ref<SoundSource>(Scenes::Kept().Add("QueltChime").Add<SoundSource>());
  (*source)->clip = *chime;
  (*source)->volume = 0.7f;
  (*source)->Stop();
  (*source)->Play();
}

void Remove(std::string_view id) {
  const auto bell = bells->find(id);
  if (bell == bells->end()) return;
  // The bell may be gone already while its entry remains, so the reference is checked first.
  if (bell->second) Destroy(bell->second->node());
  bells->erase(bell);
}

void Arrive(RoomPlayer*, const Told& told) {
  QueltObjectScreen* screen = QueltObjectScreen::Get(told.screen);
  // A notice for a screen that isn't found here is dropped, without toast or chime.
  if (!screen) return;
  // The old bell must go first, since emplace leaves an existing entry as it is and the new bell
  // would not be kept. For a clear, this is all there is to do.
  Remove(told.screen);
  if (told.clear.value_or(false)) return;
  // The id is copied into the action because told is gone by the time the bell calls it.
  bells->emplace(told.screen, ScreenBell::Over(*screen, [id = told.screen] {
                   bells->erase(id);
                   (*QueltScreenNotices::Seen)(id);
                 }));
  const std::string title = Text::Trim(told.title.value_or(""));
  PlayNotice::ShowIcon(title.empty() ? QueltLoc::Get("screens.notice.toast", {screen->Name()})
                                     : QueltLoc::Get("screens.notice.toastTitle", {title, screen->Name()}),
                       "notifications", ToastKind::Info, 6);
  Chime();
}

}  // namespace

void QueltScreenNotices::Boot() {
  Net::OnNotice(SayNotice, &Arrive, &ScreenDesk::ByScript);
  Net::KeepUntilHeard(SayNotice);
  Net::InRoomChanged->Listen(Action<bool>([](bool) {
    // After a rejoin the bells stay, so unseen notices aren't lost.
    if (*Net::Rejoined) return;
    while (!bells->empty()) Remove(std::string(bells->begin()->first));
  }));
}

std::string QueltScreenNotices::Words(std::string_view title, std::string_view message) {
  // Both parts go through Plain before the head gets its own markup, which would otherwise be
  // treated as typed text too. Without a title the message stands alone, with no empty line above
  // it.
  const std::string head = ScreenValues::Plain(Text::Trim(title)), body = ScreenValues::Plain(Text::Trim(message));
  return head.empty() ? body : "<size=140%><b>" + head + "</b></size>\n" + body;
}

void QueltScreenNotices::Send(QueltObjectScreen& screen, std::string_view title, std::string_view message,
                              const People& people) {
  // The content goes out before the notice, so the bell calls people to words that were sent
  // already.
  screen.Show(ScreenContent::OfText(Words(title, message)), people);
  SendTo(people, {.screen = screen.Id(), .title = std::string(title)});
}

void QueltScreenNotices::Clear(const QueltObjectScreen& screen, const People& people) {
  // Takes away just the bell; the words stay on the screen.
  SendTo(people, {.screen = screen.Id(), .clear = true});
}

}  // namespace Quelt::Creator
