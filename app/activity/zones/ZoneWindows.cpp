/*
 * Offers one window for the settings of a single zone effect, and the rule for switching an effect
 * on or off, which the zone tab uses too. Open notes the zone, the effect and the language and
 * then has the window refilled; Fill adds the rows that belong to the effect. Those rows read the
 * noted values, so they must be set before Build. Each control passes a small change to Save,
 * which records it and rebuilds the zone's tab in the inspector.
 */
#include "app/activity/zones/ZoneWindows.h"

#include "app/activity/zones/ZoneVoices.h"
#include "app/interface/kit/QueltNumbers.h"
#include "app/interface/panels/CreatorLists.h"
#include "app/interface/panels/FieldName.h"
#include "app/interface/panels/HintApart.h"
#include "app/interface/screen/QueltPhoneSize.h"
#include "app/interface/widgets/QueltSliderRelease.h"
#include "app/making/editing/QueltEditPresenter.h"
#include "app/making/library/CreatorMediaPicker.h"
#include "app/making/panels/LanguageRow.h"
#include "app/making/panels/QueltInspectorTabs.h"
#include "app/making/panels/TranslationHint.h"
#include "app/making/saving/SavedLine.h"
#include "engine/interface/canvas/LayoutGroup.h"
#include "engine/interface/controls/DropDown.h"
#include "engine/interface/controls/TextField.h"

namespace Quelt::Creator {

using Factory = UI::QueltUIFactory;

namespace {

constexpr float WindowWidth = 640, WindowLabels = 200;
// The choices shown, the one marked and the one saved are all looked up in these arrays, so the
// order may change freely. Each value also ends a translation key, and a new one needs its words.
constexpr std::array Falloffs{VoiceEffect::Flat, VoiceEffect::Fade};
constexpr std::array Styles{MessageEffect::Title, MessageEffect::Note};
constexpr std::array Shows{MessageEffect::Once, MessageEffect::Always};
constexpr std::array Music{AmbientEffect::Lower, AmbientEffect::Keep, AmbientEffect::Pause};
constexpr std::array Starts{KeepOutEffect::Closed, KeepOutEffect::Open};
constexpr std::array Admins{KeepOutEffect::Pass, KeepOutEffect::Same};

// The prefix brings its own dot at the end, as in "zones.message.show.". The words are looked up
// with each call, so a refilled window has them in the language of that moment.
template <class List>
std::vector<std::string> Words(const std::string& prefix, const List& values) {
  std::vector<std::string> words;
  for (const char* value : values) words.push_back(QueltLoc::Get(prefix + value));
  return words;
}

}  // namespace

ZoneWindows& ZoneWindows::Ensure() {
  // There is one window in each run, made when it is first needed. Opening another effect takes
  // over the same one.
  static PerRun<Own<ZoneWindows>> only;
  if (!*only) only = Make<ZoneWindows>();
  return **only;
}

void ZoneWindows::Open(QueltZone& zone, std::string_view effect) {
  ZoneWindows& window = Ensure();
  window.zone_ = zone;
  window.effect_ = effect;
  // Each opening starts with the language of the interface, whatever was picked for the last zone.
  window.language_ = QueltLoc::Language();
  // The frame and its listeners are made once only. Doing this at each opening would add the same
  // listeners again and again.
  if (!window.modal_) {
    window.modal_ = CreatorUI::MakeModal("ZoneEffect", "", WindowWidth);
    window.modal_->Closing.Listen(&window, [&window] { window.modal_->Show(false); });
    if (!UI::QueltPhoneSize::IsPhone())  // "Done" stands apart from the last field
      window.modal_->body->node().Get<ColumnLayout>()->SetPadding({0, 0, 0, 14});
    if (auto* editor = QueltEditPresenter::Instance.Get())
      editor->Session().EditingChanged.Listen(&window, [&window](bool editing) {
        // The window goes away with editing, since what it changes belongs to the making of the
        // zone.
        if (!editing) window.modal_->Show(false);
      });
  }
  // The rows are replaced before the window appears, or those of the last effect could be seen.
  window.Build();
  window.modal_->Show(true);
}

// Changes only the block it is given; recording is left to the caller, here Save and in the tab
// Edit. An unknown effect changes nothing.
void ZoneWindows::Switch(ZoneBlock& block, std::string_view effect, bool on) {
  ZoneEffects& effects = block.effects;
  if (effect == ZoneState::Voice) {
    effects.voice.on = on;
    // A voice effect needs a group as soon as it is on. One that it already has is kept, also
    // while it is off, so switching off and on again doesn't move people to another group.
    if (on && effects.voice.group < VoiceEffect::First) effects.voice.group = ZoneVoices::Free();
  } else if (effect == ZoneState::Message) {
    effects.message.on = on;
  } else if (effect == ZoneState::Ambient) {
    effects.ambient.on = on;
  } else if (effect == ZoneState::KeepOut) {
    effects.keepOut.on = on;
  }
}

template <class F>
void ZoneWindows::Save(F change) {
  // The zone may have been removed while its window is still open.
  if (!zone_) return;
  QueltRecords::Change(*zone_, change);
  // The tab shows a summary and a switch for each effect, which would otherwise stay as they were
  // before the change.
  QueltInspectorTabs::Rebuild(QueltZone::Kind);
}

template <class F>
Action<int> ZoneWindows::Saves(F change) {
  // Turns the number chosen in a dropdown into a change of the effects. The change is copied into
  // the action, which outlives this call. The number must not be negative, as it is used as a
  // place in an array.
  return {this, [this, change](int chosen) {
            Save([&](ZoneBlock& block) { change(block.effects, static_cast<size_t>(chosen)); });
          }};
}

void ZoneWindows::Build() { modal_->Refill({this, &ZoneWindows::Fill}); }

void ZoneWindows::Fill() {
  // Everything below reads the zone, so a refill after it has gone adds no rows.
  if (!zone_) return;
  modal_->title->SetText(QueltLoc::Get("zones.effect." + effect_) + " · " + zone_->Name());
  // Shows what is saved with the zone, not what somebody has switched in the room during play.
  CreatorUI::SwitchRow(body(), "zones.effect.on", "", ZoneState::Saved(*zone_, effect_),
                       {this, [this](bool on) { Save([&](ZoneBlock& block) { Switch(block, effect_, on); }); }});
  if (effect_ == ZoneState::Voice) BuildVoice();
  if (effect_ == ZoneState::Message) BuildMessage();
  if (effect_ == ZoneState::Ambient) BuildAmbient();
  if (effect_ == ZoneState::KeepOut) BuildKeepOut();
  SavedLine::Add(*modal_->footer, {.kind = QueltZone::Kind, .element = zone_->Id()});
  CreatorUI::Button(*modal_->footer, "common.done", ButtonVariant::Primary, "check",
                    {this, [this] { modal_->Show(false); }});
}

void ZoneWindows::AddChoice(const char* labelKey, const std::vector<std::string>& choices, int chosen,
                            const Action<int>& changed) {
  CreatorUI::Dropdown(CreatorUI::LabelledRow(body(), labelKey, WindowLabels), choices, chosen, changed);
}

void ZoneWindows::AddLanguages(const char* labelKey) {
  // The fields hold the words of one language only, so another choice refills the whole window.
  // The language must be set before that.
  LanguageRow::Named(body(), labelKey, language_, {this, [this](const std::string& code) {
                                                     language_ = code;
                                                     if (zone_) Build();
                                                   }});
}

// The words passed in only fill the field. For saving, the function finds the same text again in
// the block that is being changed, so no reference to the old block has to last.
void ZoneWindows::AddWords(const char* placeholderKey, const LocText& words, int longest,
                           LocText& (*in)(ZoneEffects&)) {
  TranslationHint::Add(CreatorUI::Field(body(), placeholderKey, words.In(language_),
                                        {this,
                                         [this, longest, in, language = language_](const std::string& typed) {
                                           const std::string kept =
                                               Text::Cut(Text::Trim(typed), static_cast<size_t>(longest));
                                           Save([&](ZoneBlock& block) { in(block.effects).Set(language, kept); });
                                         }}),
                       words, language_)
      .limit = longest;
}

// ---- what each of them offers

void ZoneWindows::BuildVoice() {
  const VoiceEffect& voice = zone_->block().effects.voice;
  CreatorUI::Hint(body(), "zones.voice.explain");
  AddChoice("zones.voice.falloff", Words("zones.voice.falloff.", Falloffs),
            CreatorLists::PlaceIn(Falloffs, voice.falloff),
            Saves([](ZoneEffects& effects, size_t chosen) { effects.voice.falloff = Falloffs[chosen]; }));
  // Listening is the first choice and therefore 0, the reverse of the flag: true marks place 0,
  // false marks place 1, and the handler turns it back.
  AddChoice("zones.voice.admins", {QueltLoc::Get("zones.voice.admins.listen"), QueltLoc::Get("zones.voice.admins.not")},
            !voice.adminListen,
            Saves([](ZoneEffects& effects, size_t chosen) { effects.voice.adminListen = chosen == 0; }));
  HintApart(body(), "zones.voice.label", {zone_->Name()});
}

void ZoneWindows::BuildMessage() {
  const MessageEffect& message = zone_->block().effects.message;
  // One choice of language holds for both the title and the line below.
  AddLanguages("zones.message.title");
  AddWords("zones.message.title.placeholder", message.title, MessageEffect::TitleLength,
           [](ZoneEffects& effects) -> LocText& { return effects.message.title; });
  FieldName(body(), "zones.message.line");
  AddWords("zones.message.line.placeholder", message.line, MessageEffect::LineLength,
           [](ZoneEffects& effects) -> LocText& { return effects.message.line; });
  AddChoice("zones.message.looks", Words("zones.message.style.", Styles), CreatorLists::PlaceIn(Styles, message.style),
            Saves([](ZoneEffects& effects, size_t chosen) { effects.message.style = Styles[chosen]; }));
  AddChoice("zones.message.show", Words("zones.message.show.", Shows), CreatorLists::PlaceIn(Shows, message.show),
            Saves([](ZoneEffects& effects, size_t chosen) { effects.message.show = Shows[chosen]; }));
}

void ZoneWindows::BuildAmbient() {
  const AmbientEffect ambient = zone_->block().effects.ambient;
  Box& row = CreatorUI::LabelledRow(body(), "zones.ambient.sound", 140);
  // Without a sound the row says so. With one it shows the name, or the link itself if no name was
  // saved.
  const std::string sound = ambient.sound.value_or("");
  Label& name =
      CreatorUI::Words(row, sound.empty() ? QueltLoc::Get("zones.ambient.none") : ambient.soundName.value_or(sound));
  name.SetWrap(false).SetTags(false).SetOverflow(Overflow::Ellipsis);
  Factory::Size(name, -1, 24, 1).SetMinWidth(0);
  CreatorUI::Button(row, "zones.ambient.change", ButtonVariant::Secondary, "music_note",
                    {this,
                     [this] {
                       CreatorMediaPicker::PickAmbient(
                           {zone_.Get(), [this, zone = zone_](const std::string& link, const std::string& title) {
                              // The picker answers later, and by then the window may have been
                              // opened for another zone. Without this test the sound would land
                              // there.
                              if (zone != zone_) return;
                              Save([&](ZoneBlock& block) {
                                block.effects.ambient.sound = link;
                                // The old name goes even if the new sound brings no title, or the
                                // new sound would be shown under the name of the one before.
                                block.effects.ambient.soundName.reset();
                                if (!title.empty()) block.effects.ambient.soundName = title;
                              });
                              // Save rebuilds the tab but not this window, whose row still names
                              // the old sound.
                              Build();
                            }});
                     }},
                    ControlSize::Small, "zones.ambient.change.tip");
  Slider& volume = CreatorUI::SliderRow(body(), "zones.ambient.volume", 0, 1, Clamp01(ambient.volume),
                                        &UI::QueltNumbers::Percent, {}, 140);
  QueltSliderRelease::On(volume, {this, [this](float value) {
                                    // Volumes are saved in steps of 0.05: 0.43 times 20 is 8.6,
                                    // which rounds to 9 and is saved as 0.45.
                                    const float step = Numbers::Round(value * 20) / 20;
                                    Save([&](ZoneBlock& block) { block.effects.ambient.volume = step; });
                                  }});
  const auto say = [](float seconds) {
    return QueltLoc::Get("zones.seconds", {UI::QueltNumbers::Say(seconds, "0.#")});
  };
  // This list hands back the seconds themselves and not a place, so they are saved as they come.
  CreatorLists::Values(
      CreatorUI::LabelledRow(body(), "zones.ambient.fade", WindowLabels), AmbientEffect::Fades, ambient.fade, say,
      {this, [this](float seconds) { Save([&](ZoneBlock& block) { block.effects.ambient.fade = seconds; }); }});
  AddChoice("zones.ambient.music", Words("zones.ambient.music.", Music), CreatorLists::PlaceIn(Music, ambient.music),
            Saves([](ZoneEffects& effects, size_t chosen) { effects.ambient.music = Music[chosen]; }));
  HintApart(body(), "zones.ambient.hint");
}

void ZoneWindows::BuildKeepOut() {
  const KeepOutEffect& keepOut = zone_->block().effects.keepOut;
  CreatorUI::Hint(body(), "zones.keepOut.explain");
  // This is how the gate stands to begin with: ZoneKeepOut::Allowed tells GateState whether it is
  // Open.
  AddChoice("zones.keepOut.starts", Words("zones.keepOut.starts.", Starts),
            CreatorLists::PlaceIn(Starts, keepOut.starts),
            Saves([](ZoneEffects& effects, size_t chosen) { effects.keepOut.starts = Starts[chosen]; }));
  // Picks the language of the message below, which Return shows to people who are sent back.
  AddLanguages("zones.keepOut.message");
  AddWords("zones.keepOut.message.placeholder", keepOut.message, KeepOutEffect::MessageLength,
           [](ZoneEffects& effects) -> LocText& { return effects.keepOut.message; });
  // ZoneKeepOut::Allowed compares with Same alone, so a further value added here would let hosts
  // pass as well.
  AddChoice("zones.keepOut.admins", Words("zones.admins.", Admins), CreatorLists::PlaceIn(Admins, keepOut.admins),
            Saves([](ZoneEffects& effects, size_t chosen) { effects.keepOut.admins = Admins[chosen]; }));
}

}  // namespace Quelt::Creator
