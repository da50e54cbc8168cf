/*
 * Builds the page of controls that hold a choice: switches, sliders, dropdowns, a colour swatch
 * and segments. Choices makes the controls, and small components on the page's nodes, Swatch and
 * Percent, carry the callbacks that bring a new value back to what is shown. The volume slider
 * also reaches beyond the page, as it sets a real audio bus.
 */
#include "app/gallery/Pages.h"
#include "app/gallery/Specimens.h"
#include "app/interface/kit/ProgressBar.h"
#include "app/interface/kit/QueltNumbers.h"
#include "app/interface/sound/QueltVolumeFollow.h"
#include "app/interface/widgets/QueltColourPicker.h"
#include "app/interface/widgets/QueltLanguageMenu.h"
#include "app/interface/widgets/QueltPasswordReveal.h"
#include "app/interface/widgets/QueltSwitch.h"
#include "app/making/editing/handles/QueltSnapSwitch.h"
#include "base/Numbers.h"

namespace Quelt::UI::Pages {

using Factory = QueltUIFactory;

namespace {

// A colour that a button lets one choose.
struct Swatch final : Component {
  Ref<Image> plate;
  Ref<Label> code;
  // Hands the picker the present colour, the plate's box and Show as the callback, so a chosen
  // colour lands on the plate and is the starting one next time.
  void Open() { QueltColourPicker::Open(plate->color(), &plate->box(), {this, &Swatch::Show}); }
  void Show(Color color) { plate->SetColor(color); }
};

struct Percent final : Component {
  // Set while the component is being added, before the first Show, which uses it untested.
  Ref<Label> figure;
  void Show(float value) { figure->SetText(QueltNumbers::Percent(value)); }
};

}  // namespace

void Choices(Node& sheet) {
  Node& columns = Specimens::Columns(sheet);
  Node& switches = Specimens::Section(Specimens::Column(columns), "switches");
  Factory::Switch(switches, "On", "gallery.music").SetQuietly(true);
  Factory::Switch(switches, "Off", "gallery.subtitles");
  Factory::Switch(switches, "Disabled", "gallery.headsetVoice").SetInteractable(false);
  Toggle& both = Factory::Switch(switches, "Disabled on", "gallery.fixed");
  both.SetQuietly(true);
  both.SetInteractable(false);

  Toggle& snap = Factory::Switch(switches, "Snap", "gallery.snap");
  QueltSnapSwitch::Attach(&snap.node());
  snap.node().Get<QueltSwitch>()->Refresh(true);

  Node& sliders = Specimens::Section(Specimens::Column(columns), "sliders");
  // The first pair names the type and the other two take it from there.
  for (auto [key, value] :
       {std::pair{"gallery.volume", 0.6f}, {"gallery.voices", 1.0f}, {"gallery.brightness", 0.0f}}) {
    Node& block = Factory::Rect(sliders, "Amount");
    Factory::Column(block, 4);
    Node& words = Specimens::Row(block);
    Factory::Size(Factory::Text(words, "Name", TextRole::Body, key), -1, -1, 1);
    Label& figure = Factory::Text(words, "Figure", TextRole::Body, "", "", Align::MiddleRight);
    figure.SetEvenDigits(true).SetWrap(false);
    Slider& slider = Factory::Slider(block, "Slider", value);
    Percent& percent = block.Add<Percent>([&](Percent& made) { made.figure = figure; });
    // The figure starts without text and the listener below reports changes, so the first value is
    // written by hand.
    percent.Show(value);
    slider.changed.Listen(&percent, &Percent::Show);
    QueltSliderTyping::Attach(&slider, &figure);
    // The comparison goes through string_view to compare the text, not the pointers; the other two
    // sliders have no audio bus to drive.
    if (std::string_view(key) != "gallery.volume") continue;
    slider.changed.Listen(Action<float>([](float volume) { QueltAudio::SetVolume(QueltAudioBus::Ui, volume); }));
    block.Add<QueltVolumeFollow>().Bind(QueltAudioBus::Ui, &slider, &figure);
  }
  ProgressBar::Add(sliders, "Progress", 0.4f);

  Node& lists = Specimens::Columns(Specimens::Section(sheet, "dropdowns"));
  auto dropdown = [&](std::string_view key) -> DropDown& {
    Node& column = Specimens::Column(lists, -1, 8);
    Specimens::Caption(column, key);
    DropDown& made = Factory::Dropdown(column, std::string(key));
    Factory::Size(made, -1, 44);
    return made;
  };
  DropDown& few = dropdown("sorted");
  few.node().Add<QueltLocalizedChoices>([](QueltLocalizedChoices& choices) {
    choices.keys = {"gallery.sorted.new", "gallery.sorted.name", "gallery.sorted.people"};
  });
  std::vector<std::string> hours;
  // Runs from 00:00 to 23:00, so an option's index is its hour, and index 9 chosen below is 09:00.
  for (int hour = 0; hour < 24; ++hour) hours.push_back(Numbers::Format(hour, "00") + ":00");
  DropDown& many = dropdown("begins");
  many.SetOptions(hours);
  many.SetQuietly(9);
  DropDown& off = dropdown("locked");
  off.SetOptions(std::vector<std::string>{"Quelt"});
  off.SetInteractable(false);

  Node& rest = Specimens::Columns(sheet);
  Node& colour = Specimens::Section(Specimens::Column(rest), "colour");
  Specimens::Caption(colour, "colour.about");
  Node& row = Specimens::Row(colour);
  Image& plate = Factory::Panel(row, "Swatch", ColorRole::None, 10);
  plate.SetColor(QueltTheme::Hex("#2E9E8F"));
  Factory::Size(plate, 44, 44);
  // The plate is set as the component is added, since Open and Show both use it without a test.
  Swatch& swatch = plate.node().Add<Swatch>([&](Swatch& made) { made.plate = plate; });
  Specimens::Try(row, "colour.choose", {&swatch, &Swatch::Open});

  Node& segments = Specimens::Section(Specimens::Column(rest), "segments");
  Specimens::Caption(segments, "segments.about");
  // Index 0 starts out chosen, and the empty callback means that nothing else follows the choice.
  Specimens::Choice::Make(Specimens::Row(segments), "View", {"cardsView", "listView", "mapView"}, 0, {});
}

}  // namespace Quelt::UI::Pages
