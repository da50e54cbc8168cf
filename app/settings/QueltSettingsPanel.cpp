/*
 * Builds the settings window and passes each choice straight to the class that keeps it, so there
 * is no saving step and the panel holds no values of its own. At most one panel lives at a time,
 * owned by `open`; Open makes it and its modal, and Close lets go of both. Fill lays the rows into
 * two halves, reading the current values as it goes, and Refill runs it again when values have
 * changed behind the controls. Tours and windows come from other features, which register them in
 * lists that outlast any one panel.
 */
#include "app/settings/QueltSettingsPanel.h"

#include "app/interface/kit/QueltIconSprites.h"
#include "app/interface/kit/QueltNumbers.h"
#include "app/interface/notices/QueltToasts.h"
#include "app/interface/notices/QueltTooltip.h"
#include "app/interface/panels/BelowField.h"
#include "app/interface/panels/Halves.h"
#include "app/interface/panels/QueltPointerMode.h"
#include "app/interface/screen/DeviceManager.h"
#include "app/interface/screen/QueltGraphicsTier.h"
#include "app/interface/screen/QueltUiScale.h"
#include "app/interface/sound/QueltAudio.h"
#include "app/interface/sound/QueltSubtitles.h"
#include "app/network/Multiplayer.h"
#include "app/people/headset/QueltComfort.h"
#include "app/people/headset/QueltXRSession.h"
#include "app/people/voice/QueltMicrophone.h"
#include "engine/interface/controls/DropDown.h"
#include "engine/interface/controls/Slider.h"
#include "engine/sound/Microphone.h"

namespace Quelt::UI {

using Creator::CreatorUI;
using Factory = QueltUIFactory;

namespace {

// The owner of the panel on screen. Null means closed, and Close, Modal and IsOpen all go by that.
PerRun<Own<QueltSettingsPanel>> open;
PerRun<std::vector<QueltSettingsPanel::Offer>> tours, windows;

// The sliders appear in this order.
constexpr std::array<std::pair<QueltAudioBus, std::string_view>, 4> Volumes{
    {{QueltAudioBus::Master, "settings.volume.master"},
     {QueltAudioBus::Music, "settings.volume.music"},
     {QueltAudioBus::Ui, "settings.volume.ui"},
     {QueltAudioBus::Voice, "settings.volume.voice"}}};
// The index is the graphics tier plus one: automatic is tier -1 and stands at 0, low is tier 0 and
// stands at 1. AddGraphics relies on this order.
constexpr std::array<std::string_view, 4> GraphicsKeys{"settings.graphics.auto", "settings.graphics.low",
                                                       "settings.graphics.medium", "settings.graphics.high"};

// A line with its name, and buttons of which one is chosen.
std::vector<QueltButton*> Choice(Node& body, std::string_view key, const CreatorUI::Keys& keys, int chosen,
                                 const Action<int>& changed) {
  const bool language = key == "settings.language";  // its usual tip is that of another button
  // The tip's key is made from the row's: "settings.graphics" gives "settings.graphics.tip", while
  // the language gets "settings.language.pick.tip".
  Box& row = CreatorUI::LabelledRow(body, key, QueltSettingsPanel::LabelWidth,
                                    std::string(key) + (language ? ".pick.tip" : ".tip"));
  std::vector<QueltButton*> buttons = CreatorUI::Choice(row, "Choice", keys, chosen, changed);
  // Finds the group by the name handed to CreatorUI::Choice just above, so the two strings must
  // stay the same.
  Factory::Size(*row.node().Child("Choice"), -1, -1, 1);
  return buttons;
}

// What all lines of one section share: the node's name, the key of the heading, and the words and
// icon of the buttons.
struct Offers {
  const char *name, *title, *button, *icon;
};

// A line for each, with a button that starts it.
void AddOffers(Node& body, const Offers& how, const std::vector<QueltSettingsPanel::Offer>& all) {
  // Without offers there is no heading either.
  if (all.empty()) return;
  Box& section = CreatorUI::Column(body, how.name, BelongsTo::Rows);
  CreatorUI::Overline(section, how.title);
  for (const QueltSettingsPanel::Offer& one : all) {
    Box& row = Factory::Rect(section, one.name);
    Factory::Row(row, 12);
    Factory::Size(row, -1, 40, 1);
    QueltIconSprites::Make(row, "Icon", one.icon, 20, CreatorUI::C(ColorRole::Accent));
    Factory::Size(Factory::Text(row, "Label", TextRole::Body, one.key, "", Align::MiddleLeft), -1, -1, 1);
    // Each of these buttons has the same node name; the row around it, named after the offer,
    // tells them apart.
    CreatorUI::Button(row, how.button, ButtonVariant::Secondary, how.icon, one.start, ControlSize::Small).node().name =
        "Start";
  }
}

}  // namespace

// Closes a panel that is still open first, so a second call gives a fresh one. `open` is set
// before the modal is made, and the body is filled before it is shown.
void QueltSettingsPanel::Open() {
  Close();
  constexpr float Highest = 1040;  // its list shows less at a time where the screen has less room
  auto panel = Make<QueltSettingsPanel>();
  open = panel;
  panel->modal_ = CreatorUI::MakeModal("QueltSettings", "settings.title", Width, Highest, true, Order);
  Creator::CreatorModal& modal = *panel->modal_;
  // The modal's own way of closing and the Done button both end in Close, so `open` is emptied
  // either way.
  modal.Closing.Listen(Action<>(&QueltSettingsPanel::Close));
  CreatorUI::Button(*modal.footer, "settings.resetAudio", ButtonVariant::Ghost, "",
                    {panel.Get(), &QueltSettingsPanel::ResetAudio});
  CreatorUI::Spring(*modal.footer);
  CreatorUI::Button(*modal.footer, "common.done", ButtonVariant::Primary, "check",
                    Action<>(&QueltSettingsPanel::Close));
  panel->Refill();
  modal.Hug(0, Highest);
  modal.Show(true);
  QueltUISound::Play(QueltUICue::Open);
}

void QueltSettingsPanel::Close() {
  // `open` is emptied before the panel goes, so a call to Close that comes meanwhile finds null
  // and does nothing. The sound is heard only if there was a panel, which keeps Open silent here
  // on a first opening.
  if (Own<QueltSettingsPanel> last = std::exchange(*open, nullptr)) QueltUISound::Play(QueltUICue::Close);
}

Creator::CreatorModal* QueltSettingsPanel::Modal() { return *open ? (*open)->modal_.Get() : nullptr; }
// A panel whose modal is hidden doesn't count as open, though Modal still returns it.
bool QueltSettingsPanel::IsOpen() { return *open && (*open)->modal_->IsShown(); }

// Builds the rows anew, so references to the old controls are of no use afterwards; microphone_ is
// set again by AddMicrophone.
void QueltSettingsPanel::Refill() { CreatorUI::Refill(*modal_->body, {this, &QueltSettingsPanel::Fill}); }

void QueltSettingsPanel::Fill() {
  // Within a half, rows stand in the order of these calls. The mouse is offered on desktops only
  // and comfort in headsets only, while the two lists of offers add nothing when empty.
  const Creator::Halves halves = Creator::Halves::In(*modal_->body);
  AddVolumes(halves.first);
  AddMicrophone(halves.first);
  AddGeneral(halves.second);
  if (DeviceManager::IsDesktop()) AddMouse(halves.second);
  if (DeviceManager::IsHeadset()) AddComfort(halves.second);
  AddOffers(halves.second, {"Tours", "settings.tab.tours", "settings.tours.start", "play_arrow"}, *tours);
  AddOffers(halves.first, {"Windows", "settings.tab.more", "settings.open", "open_in_new"}, *windows);
}

// A panel that is already open doesn't show a new offer until it is filled again.
void QueltSettingsPanel::AddTour(Offer tour) { tours->push_back(std::move(tour)); }
void QueltSettingsPanel::AddWindow(Offer window) { windows->push_back(std::move(window)); }

// ---- sound

void QueltSettingsPanel::AddVolumes(Node& body) {
  CreatorUI::Overline(body, "settings.tab.audio");
  for (auto [bus, key] : Volumes) {
    // The bus is captured by value, because the listener is called long after this loop has ended.
    CreatorUI::SliderRow(body, key, 0, 1, QueltAudio::GetVolume(bus), &QueltNumbers::Percent,
                         Action<float>([bus = bus](float volume) { QueltAudio::SetVolume(bus, volume); }), LabelWidth);
  }
}

void QueltSettingsPanel::ResetAudio() {
  // The defaults must be in place before Refill, since the sliders take their positions from
  // QueltAudio while they are built.
  QueltAudio::ResetToDefaults();
  QueltToasts::ShowKey("settings.saved", ToastKind::Success);
  Refill();
}

void QueltSettingsPanel::AddMicrophone(Node& body) {
  Box& row = CreatorUI::LabelledRow(body, "settings.microphone", LabelWidth, "settings.microphone.tip");
  // Starts without options; RefreshMicrophones fills it below and needs microphone_ to be set by
  // then.
  microphone_ = CreatorUI::Dropdown(row, {}, 0, {this, &QueltSettingsPanel::SelectMicrophone});
  CreatorUI::IconButton(row, "Refresh", "refresh", "common.reload", {this, &QueltSettingsPanel::RefreshMicrophones},
                        ControlSize::Small);
  RefreshMicrophones();
}

void QueltSettingsPanel::RefreshMicrophones() {
  names_ = Microphones::Names();
  // With no microphone the list has a single line that says so and can't be used. names_ stays
  // empty then, and SelectMicrophone depends on that.
  microphone_->SetOptions(names_.empty() ? std::vector{QueltLoc::Get("settings.microphone.none")} : names_);
  microphone_->SetInteractable(!names_.empty());
  // The selected name is looked up afresh, as its place may have moved: with names A and B and B
  // selected, index 1 is shown. If it is missing and there are several, the list names the
  // system's choice instead of pretending that the first was picked.
  const auto chosen = std::ranges::find(names_, QueltMicrophone::Selected());
  if (chosen != names_.end())
    microphone_->SetQuietly(static_cast<int>(chosen - names_.begin()));
  else if (names_.size() > 1)
    microphone_->ShowNone(QueltLoc::Get("settings.microphone.system"));  // so each of them can be chosen
}

void QueltSettingsPanel::SelectMicrophone(int index) {
  // Also turns away index 0 of the line that says there is no microphone, because names_ is empty
  // then.
  if (index < 0 || static_cast<size_t>(index) >= names_.size()) return;
  const std::string name = names_[static_cast<size_t>(index)];
  QueltMicrophone::Select(name, name);
  QueltToasts::Show(name, ToastKind::Success, 2.5f);
}

// ---- the screen

void QueltSettingsPanel::AddGeneral(Node& body) {
  CreatorUI::Overline(body, "settings.tab.general");
  const auto& languages = QueltLoc::Available;
  // The place of the current language in the list is also the index of its button, and the
  // listener uses the index the same way to get the code back.
  const auto now = std::ranges::find(languages, QueltLoc::Language(), &QueltLoc::LanguageOption::code);
  const std::vector<QueltButton*> buttons = Choice(
      body, "settings.language", CreatorUI::Keys(languages.size()), static_cast<int>(now - languages.begin()),
      Action<int>([](int chosen) { QueltLoc::SetLanguage(QueltLoc::Available[static_cast<size_t>(chosen)].code); }));
  // The buttons were made with empty keys, one for each language, since every language is written
  // in its own words and not translated.
  for (size_t i = 0; i < buttons.size(); ++i) buttons[i]->label->SetText(languages[i].nativeName);

  if (!DeviceManager::IsHeadset()) {
    // These keys must keep the order of QueltUiScale::Size, because the index is cast to it.
    Choice(body, "settings.uiSize", {"settings.uiSize.normal", "settings.uiSize.large", "settings.uiSize.larger"},
           static_cast<int>(QueltUiScale::Current()), Action<int>([](int chosen) {
             const auto size = static_cast<QueltUiScale::Size>(chosen);
             // Choosing the present size again changes nothing, so the toast about the next room
             // is kept back too.
             if (size == QueltUiScale::Current()) return;
             QueltUiScale::Set(size);
             if (Multiplayer::InRoom()) QueltToasts::ShowKey("settings.uiSize.nextRoom");
           }));
  }
  AddGraphics(body);
  const auto subtitles =
      Choice(body, "settings.subtitles", {"settings.subtitles.on", "settings.subtitles.off"},
             QueltSubtitles::On() ? 0 : 1, Action<int>([](int chosen) { QueltSubtitles::Set(chosen == 0); }));
  subtitles[0]->node().name = "SubtitlesOn";
  subtitles[1]->node().name = "SubtitlesOff";
}

void QueltSettingsPanel::AddGraphics(Node& body) {
  Choice(body, "settings.graphics", CreatorUI::Keys(GraphicsKeys.begin(), GraphicsKeys.end()),
         QueltGraphicsTier::Chosen() + 1, Action<int>([](int chosen) {
           if (chosen - 1 != QueltGraphicsTier::Chosen()) QueltGraphicsTier::Set(chosen - 1);
         }));
  // The same shift by one: a detected tier of 1 names "settings.graphics.medium". The hint shows
  // what was found even when another tier is chosen.
  const auto detected = static_cast<size_t>(QueltGraphicsTier::Detected() + 1);
  Creator::HintBelow(body, LabelWidth, "settings.graphics.detected", {QueltLoc::Get(GraphicsKeys[detected])});
}

// ---- how much motion one bears in a headset

void QueltSettingsPanel::AddComfort(Node& body) {
  CreatorUI::Overline(body, "settings.tab.comfort");
  // Any angle other than 30 marks the second button. The keys are empty because the labels are
  // plain degrees, set below.
  const std::vector<QueltButton*> angles = Choice(body, "settings.comfort.snap", CreatorUI::Keys(2),
                                                  QueltComfort::SnapAngle() == 30 ? 0 : 1, Action<int>([](int chosen) {
                                                    QueltComfort::SetSnapAngle(chosen == 0 ? 30 : 45);
                                                    // Raised after the value is set, so that those who
                                                    // listen read the new angle.
                                                    QueltComfort::RaiseChanged();
                                                  }));
  for (size_t i = 0; i < 2; ++i) angles[i]->label->SetText(i == 0 ? "30°" : "45°");
  // Goes up from the first angle button past its group to the row, so that recentring stands on
  // the same line.
  CreatorUI::Button(*angles[0]->node().parent()->parent(), "wrist.recentre", ButtonVariant::Ghost, "",
                    Action<>(&QueltXRSession::Recentre));
  struct Switch {
    const char *name, *key;
    bool (*is)();
    void (*set)(bool);
  };
  // A further switch needs only a line here, given a getter and a setter of these forms.
  static constexpr Switch Switches[] = {
      {"Vignette", "settings.comfort.vignette", &QueltComfort::Vignette, &QueltComfort::SetVignette},
      {"TeleportBlink", "settings.comfort.blink", &QueltComfort::TeleportBlink, &QueltComfort::SetTeleportBlink},
      {"WallFade", "settings.comfort.wallFade", &QueltComfort::WallFade, &QueltComfort::SetWallFade},
      {"Seated", "settings.comfort.seated", &QueltComfort::Seated, &QueltComfort::SetSeated}};
  for (const Switch& one : Switches) {
    // The word "class" is needed, as Toggle alone would mean the panel's static method here.
    class Toggle& toggle = Factory::Switch(body, one.name, one.key);
    // Set before the listener is added, so showing the stored value isn't taken for a change by
    // the user.
    toggle.SetQuietly(one.is());
    toggle.changed.Listen(Action<bool>([set = one.set](bool on) {
      set(on);
      QueltComfort::RaiseChanged();
    }));
  }
}

// ---- the mouse

void QueltSettingsPanel::AddMouse(Node& body) {
  // The free cursor is index 0 in both directions, when marking the button and when storing the
  // choice.
  Choice(body, "settings.cursor", {"settings.cursor.free", "settings.cursor.held"},
         QueltPointerMode::FreeCursor() ? 0 : 1,
         Action<int>([](int chosen) { QueltPointerMode::SetFreeCursor(chosen == 0); }));
  CreatorUI::SliderRow(body, "settings.mouseSpeed", QueltPointerMode::MouseSpeedMin, QueltPointerMode::MouseSpeedMax,
                       QueltPointerMode::MouseSpeed(), &QueltNumbers::Percent,
                       Action<float>(&QueltPointerMode::SetMouseSpeed), LabelWidth, "settings.mouseSpeed.tip");
}

}  // namespace Quelt::UI
