/*
 * Shows one voice in one language as a row of controls, rebuilt from nothing whenever its host
 * raises Redraw. Fill asks the host how things stand and picks one of three faces: recording, an
 * existing voice, or an offer to make one. The row keeps no state but its setup; presses go back
 * to the host, whose Redraw then changes the row.
 */
#include "app/activity/voices/VoiceRow.h"

#include "app/activity/voices/QueltVoices.h"
#include "app/activity/voices/VoiceWave.h"
#include "app/interface/notices/QueltTooltip.h"
#include "app/interface/screen/DeviceManager.h"
#include "app/interface/screen/QueltPhoneSize.h"

namespace Quelt::Creator {

using Factory = UI::QueltUIFactory;

VoiceRow& VoiceRow::Make(Node& parent, Setup setup) {
  Box& row = CreatorUI::Row(parent, "Actions", 8, 36);
  // The setup is given within Add, because OnCreate already needs the host in it.
  return row.node().Add<VoiceRow>([&](VoiceRow& made) { made.setup_ = std::move(setup); });
}

void VoiceRow::OnCreate() {
  setup_.voices->Redraw.Listen(this, &VoiceRow::Fill);
  Fill();
}

void VoiceRow::Fill() {
  const auto& [voices, place, language, play] = setup_;
  CreatorUI::Clear(node());
  // The host may have gone, or the thing said may have been removed. The row then stays empty.
  const IVoiced* said = voices ? voices->Said(place) : nullptr;
  if (!said) return;
  // A recording takes the whole row, so stopping it is the one thing to press here.
  if (voices->IsRecording(place, language)) return ShowRecording();
  const bool has = VoiceHost::Has(said, language);
  // A given play shows even where there is no voice yet; without one, the button appears only for
  // a voice that exists.
  if (play)
    CreatorUI::IconButton(node(), "Play", "play_arrow", "characters.phrases.play.tip", play, ControlSize::Small,
                          ButtonVariant::Primary);
  else if (has)
    CreatorUI::IconButton(
        node(), "ListenVoice", "play_arrow", "characters.voice.listen.tip",
        {voices.Get(),
         [voices = voices.Get(), link = QueltVoices::LinkOf(*said, language)] { voices->Listen(link).Forget(); }},
        ControlSize::Small, ButtonVariant::Secondary);
  // The play button above stays during an upload, so a former voice can still be heard, while
  // recording, picking and removing are out of reach.
  if (voices->IsSending(place, language))
    CreatorUI::Label(node(), "characters.voice.saving", TextRole::BodySmall, ColorRole::TextSecondary);
  else if (has)
    ShowVoice(*said);
  else
    OfferVoice();
}

void VoiceRow::ShowRecording() {
  VoiceHost& voices = *setup_.voices;
  CreatorUI::Button(node(), "characters.voice.stop", ButtonVariant::Danger, "stop",
                    {&voices, &VoiceHost::StopRecording}, ControlSize::Small, "characters.voice.stop.tip");
  VoiceWave& level = VoiceWave::Make(node(), CreatorUI::C(ColorRole::Danger));
  level.node().name = "Level";
  level.pointerTarget = true;
  UI::QueltTooltipTarget::Explain(&level, "characters.voice.level.tip");
  level.Record();
  Label& clock = CreatorUI::Words(node(), "", TextRole::BodyStrong, ColorRole::Danger);
  Factory::Size(clock, 48, 24, 0);
  // The host's Watch keeps this label up to date. Each Fill makes a new one, so it has to be
  // handed over again.
  voices.ShowClock(clock);
}

void VoiceRow::ShowVoice(const IVoiced& said) {
  const std::string& language = setup_.language;
  const auto track = said.lipsync.find(language);
  // A voice without a lip track gets an empty one, which the wave draws as a flat row of its
  // lowest bars.
  VoiceWave::Make(node(), CreatorUI::C(ColorRole::Accent).WithAlpha(0.6f))
      .Show(track == said.lipsync.end() ? QueltVoiceTrack() : QueltVoiceTrack::Read(track->second));
  const std::string length = VoiceHost::Clock(QueltVoices::Length(nullptr, &said, language, 0));
  Label& time = CreatorUI::Words(node(), length, TextRole::BodySmall, ColorRole::TextSecondary).SetWrap(false);
  Factory::Size(time, -1, 24, 0).SetMinWidth(44);
  // A finger can't ask a sign what it means.
  const bool saysSo = UI::QueltPhoneSize::IsTablet();
  // On tablets the deeds are buttons with words, elsewhere icons with a tip. AddButton takes no
  // name, so it is set afterwards.
  const auto add = [&](const char* name, const char* icon, const char* tip, Deed deed, const char* words) {
    if (saysSo)
      AddButton(words, icon, tip, deed).node().name = name;
    else
      AddTool(name, icon, tip, deed);
  };
  if (QueltVoices::CanRecord())
    add("characters.voice.record", "mic", "characters.voice.record.tip", &VoiceHost::ToggleRecording,
        "characters.voice.record");
  add("characters.voice.upload", "upload_file", "characters.voice.upload.tip", &VoiceHost::PickFile,
      "characters.voice.upload");
  add("RemoveVoice", "delete", "characters.voice.remove.tip", &VoiceHost::Remove, "common.delete");
}

// Buttons for fingers leave no room for a sentence beside them, and on phones only for the words of one.
void VoiceRow::OfferVoice() {
  // On a phone with a microphone, recording keeps its words and uploading shrinks to an icon.
  // Without a microphone, uploading has the room for its words.
  const bool records = QueltVoices::CanRecord(), isTight = records && UI::QueltPhoneSize::IsPhone();
  if (DeviceManager::IsMobile()) {
    CreatorUI::Spring(node());
  } else {
    Label& none = CreatorUI::Label(node(), "dialogues.line.noVoice", TextRole::BodySmall, ColorRole::TextSecondary);
    Factory::Size(none.SetWrap(false), -1, 24, 1);
  }
  if (records) AddButton("characters.voice.record", "mic", "characters.voice.record.tip", &VoiceHost::ToggleRecording);
  if (isTight)
    AddTool("characters.voice.upload", "upload_file", "characters.voice.upload.tip", &VoiceHost::PickFile);
  else
    AddButton("characters.voice.upload", "upload_file", "characters.voice.upload.tip", &VoiceHost::PickFile);
}

QueltButton& VoiceRow::AddButton(const char* words, const char* icon, const char* tip, Deed deed) {
  QueltButton& button =
      CreatorUI::Button(node(), words, ButtonVariant::Ghost, icon, Press(deed), ControlSize::Small, tip);
  // Busy is about the whole host, so rows of other places and languages are blocked too, until a
  // Redraw fills them again.
  button.SetInteractable(!setup_.voices->Busy());
  return button;
}

void VoiceRow::AddTool(const char* name, const char* icon, const char* tip, Deed deed) {
  CreatorUI::IconButton(node(), name, icon, tip, Press(deed), ControlSize::Small, ButtonVariant::Ghost)
      .SetInteractable(!setup_.voices->Busy());
}

// Place and language are copied into the action, since the deed may raise Redraw, and Fill then
// clears the very button that was pressed.
Action<> VoiceRow::Press(Deed deed) const {
  VoiceHost* voices = setup_.voices.Get();
  return {voices,
          [voices, deed, place = setup_.place, language = setup_.language] { (voices->*deed)(place, language); }};
}

}  // namespace Quelt::Creator
