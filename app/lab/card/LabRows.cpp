/*
 * Turns one parameter of a lab object into a row of the card, as a control or as words. `Build`
 * first narrows the range, then picks a builder by the parameter's type, or `Read` if nothing may
 * be changed. The builders turn what somebody does into JSON and hand it to `set`, without storing
 * it in the object. `AccessIcon` works differently: it saves to the object itself and then calls
 * `changed`.
 */
#include "app/lab/card/LabRows.h"

#include "app/interface/kit/QueltNumbers.h"
#include "app/interface/kit/QueltThemed.h"
#include "app/interface/panels/CreatorLists.h"
#include "app/interface/screen/QueltFingerSize.h"
#include "app/interface/screen/QueltPhoneSize.h"
#include "app/interface/widgets/QueltPasswordReveal.h"
#include "app/interface/widgets/QueltSliderRelease.h"
#include "app/interface/widgets/QueltTick.h"
#include "app/lab/chemistry/LabSubstances.h"
#include "app/lab/core/LabLight.h"
#include "app/lab/core/LabTurn.h"
#include "base/Text.h"
#include "engine/interface/controls/DropDown.h"
#include "engine/interface/controls/Slider.h"
#include "engine/interface/controls/TextField.h"

namespace Quelt::Interactables {

using namespace Creator;
using Factory = UI::QueltUIFactory;
using UI::QueltNumbers;

namespace {

constexpr float LabelWidth = 150;
constexpr size_t MostLetters = 27;  // of all choices side by side

// Null and text count as 0 too, so a slider can be built without a value.
float NumberIn(const Json& value) { return value.is_number() ? value.get<float>() : 0; }

std::string ChoiceKey(const LabObject& lab, const ParamDef& param, const std::string& choice) {
  return param.ChoiceKey(lab.kind, choice.empty() ? "default" : choice);
}

std::string ChoiceWords(const LabObject& lab, const ParamDef& param, const std::string& choice) {
  const std::string key = ChoiceKey(lab, param, choice);
  return QueltLoc::Has(key) ? QueltLoc::Get(key) : choice;
}

// The step decides the decimals: none from 1 up, one from 0.1 up, else two, which includes a step
// of 0. Degrees stand right behind the figure, as in "45°", while other units get a space.
std::string NumberWords(const ParamDef& param, float number) {
  if (param.step >= 1) number = Numbers::Round(number);
  const std::string_view pattern = param.step >= 1 ? "0" : param.step >= 0.1f ? "0.0" : "0.00";
  const std::string figure = QueltNumbers::Say(number, pattern);
  return param.unit.empty() || param.unit == "°" ? figure + param.unit : figure + " " + param.unit;
}

// What the builders need, bundled for one call. All but the label are references, and `param` may
// be a local copy made in `Build`, so callbacks that outlive the call must copy what they use, as
// `[set = row.set]` does.
struct Row {
  Node& parent;
  const LabObject& lab;
  const ParamDef& param;
  const Json& value;
  const LabRows::Set& set;
  const LabRows::Set& moving;
  std::string label;
};

void Read(const Row& row) {
  Box& line = CreatorUI::Row(row.parent, row.param.key, 10, 34);
  Label& name = CreatorUI::Label(line, row.label, TextRole::Body, ColorRole::TextSecondary).SetWrap(false);
  Factory::Size(name, -1, -1, 1).SetMinWidth(name.Preferred().x);  // names of solutions may take two lines
  Label& words = CreatorUI::Words(line, LabRows::ValueWords(row.lab, row.param, row.value), TextRole::BodyStrong);
  words.SetAlign(AlignX::Right, AlignY::Middle);
}

void Switch(const Row& row) {
  CreatorUI::SwitchRow(row.parent, row.label, "", row.value == true, {[set = row.set](bool on) { set(Json(on)); }});
}

void Write(const Row& row) {
  Box& line = CreatorUI::LabelledRow(row.parent, row.label, LabelWidth);
  CreatorUI::Field(line, "", AsText(row.value).value_or(""),
                   {[set = row.set](const std::string& typed) { set(Json(typed)); }});
}

// The slider runs from 0 to 1: `share` turns a number into that, and `at` turns it back, onto a
// step. With 0 to 50 and step 5, a slider at 0.43 means 21.5, which becomes 20. The figure,
// `moving` and `set` all take their number from `at`, so they agree.
void Number(const Row& row) {
  const ParamDef& param = row.param;
  const float now = NumberIn(row.value);
  Box& head = CreatorUI::Row(row.parent, param.key + "Head", 8, 30);
  Factory::Size(CreatorUI::Label(head, row.label), -1, -1, 1);
  Label& figure = CreatorUI::Words(head, NumberWords(param, now), TextRole::BodyStrong);
  figure.SetAlign(AlignX::Right, AlignY::Middle).SetWrap(false);

  Box& line = CreatorUI::Row(row.parent, param.key, 8, 40);
  // Without a step, the buttons move by a twentieth of the range: 0.5 for 0 to 10.
  const float step = param.step > 0 ? param.step : (param.max - param.min) / 20;
  const float range = param.max - param.min;
  // A range of 0, as when a limit pulls the maximum down to the minimum, puts the slider at its
  // start instead of dividing by zero.
  auto share = [range, least = param.min](float number) { return range > 0 ? Clamp01((number - least) / range) : 0; };
  Slider& slider = Factory::Slider(line, "Slider", share(now));
  Factory::Size(slider, -1, 28, 1);
  slider.node().Child("Track")->Get<UI::QueltThemedImage>()->SetRole(ColorRole::Border);  // seen also on dark cards
  slider.node().Child("Fill Area/Fill")->Get<UI::QueltThemedImage>()->SetRole(ColorRole::TextSecondary);
  auto at = [param](float share) { return LabRows::Round(param, Lerp(param.min, param.max, Clamp01(share))); };
  slider.changed.Listen(Action<float>(&figure, [&figure, param, at, moving = row.moving](float where) {
    figure.SetText(NumberWords(param, at(where)));
    moving(FromFloat(at(where)));
  }));
  // `set` waits for the release, so that a drag doesn't report each place on its way as a new
  // value.
  QueltSliderRelease::On(slider, {[set = row.set, at](float where) { set(FromFloat(at(where))); }});
  UI::QueltSliderTyping::Attach(&slider, &figure, share);
  // They move the slider from where it stands: somebody may have typed that a moment ago.
  auto button = [&](const char* name, const char* icon, const char* tip, float by) -> Node& {
    // Going through `at` puts the slider on a step before `by` is added, and `share` stops it at
    // both ends: with 0 to 10 and step 1, More at 10 asks for 11 and stays at 10.
    const auto press = [&slider, at, share, by] { slider.SetValue(share(at(slider.value()) + by)); };
    QueltButton& made =
        CreatorUI::IconButton(line, name, icon, tip, {&slider, press}, ControlSize::Small, ButtonVariant::Secondary);
    if (const float finger = UI::QueltFingerSize::Apart(line, 0); finger > 0) Factory::Size(made, finger, finger);
    return made.node();
  };
  button("Less", "remove", "lab.tip.less", -step).SetIndex(0);
  button("More", "add", "lab.tip.more", step);
}

// Picks the form by what has to fit: colours and `accept` as a grid, up to four choices side by
// side or in a grid, more of them as a list. Each form reports an index, which `changed` turns
// back into the choice.
void Choice(const Row& row) {
  const ParamDef& param = row.param;
  const std::string now = AsText(row.value.is_null() ? param.def : row.value).value_or("");
  const std::vector<std::string>& choices = param.choices;
  CreatorUI::Label(row.parent, row.label);
  int chosen = 0;
  std::vector<std::string> keys, words;
  for (const std::string& choice : choices) {
    if (choice == now) chosen = static_cast<int>(keys.size());
    keys.push_back(ChoiceKey(row.lab, param, choice));
    words.push_back(ChoiceWords(row.lab, param, choice));
  }
  // Takes its own copy of the choices: with a limit, `param` is gone once `Build` returns.
  const Action<int> changed([set = row.set, choices](int at) { set(Json(choices[at])); });
  const CreatorUI::Keys texts(keys.begin(), keys.end());
  if (param.key == "colour" || param.key == "accept") {
    // Two rows of two, so that the last one isn't left alone. Cards on phones have few rows, but wide ones.
    const int columns = UI::QueltPhoneSize::IsPhone() ? 4 : choices.size() == 4 ? 2 : 3;
    const auto buttons = CreatorUI::ChoiceGrid(row.parent, param.key, texts, chosen, columns, changed);
    for (size_t i = 0; i < buttons.size(); ++i) {
      buttons[i]->node().name = choices[i];
      LabRows::FillCell(*buttons[i]);
      if (choices[i] != "any") CreatorUI::Dot(*buttons[i], LabLight::Tint(choices[i]), 14).node().SetIndex(0);
    }
    return;
  }
  // Four words of 7 letters make 28, one too many for a single row, so they go two by two.
  size_t letters = 0;
  for (const std::string& word : words) letters += Text::Length(word);
  if (choices.size() <= 4 && letters <= MostLetters)
    CreatorUI::Choice(row.parent, param.key, texts, chosen, changed);
  else if (choices.size() <= 4)  // none stands alone in a row of two
    CreatorUI::ChoiceGrid(row.parent, param.key, texts, chosen, choices.size() == 3 ? 1 : 2, changed);
  else
    CreatorUI::Dropdown(row.parent, words, chosen, changed).node().name = param.key;
}

void Substance(const Row& row) {
  const auto offered = [] {
    std::vector<CreatorLists::Option> all{{"", QueltLoc::Get("lab.value.empty")}};
    for (const SubstanceDef* one : LabSubstances::Offered()) all.push_back({one->id, one->Name()});
    return all;
  };
  CreatorUI::Label(row.parent, row.label);  // names of solutions are long
  DropDown& list = CreatorLists::Dropdown(row.parent, offered, AsText(row.value).value_or(""),
                                          {[set = row.set](const std::string& id) { set(Json(id)); }});
  LabRows::Fit(*list.caption);
}

// Each button carries the whole list that a click on it would give. If hcl and naoh are allowed,
// the button of hcl sends naoh alone, and that of water sends all three. These lists are worked
// out now, from the value given, so a second click builds on the first only if the rows have been
// built anew.
void Substances(const Row& row) {
  const Json now = row.value.is_array() ? row.value : Json::array();
  CreatorUI::Label(row.parent, row.label);
  CreatorUI::Hint(row.parent, "lab.hint.allowed");
  Box& grid = CreatorUI::Grid(row.parent, row.param.key, {250, 40}, 8);
  for (const SubstanceDef* offered : LabSubstances::Offered()) {
    const auto allowed = std::ranges::find(now, Json(offered->id));
    Json next = now;
    if (allowed == now.end())
      next.push_back(offered->id);
    else
      next.erase(static_cast<size_t>(allowed - now.begin()));
    const bool in = allowed != now.end();
    QueltButton& button = CreatorUI::Button(grid, "", ButtonVariant::Secondary, "",
                                            {[set = row.set, next] { set(next); }}, ControlSize::Small);
    button.SetSelected(in);
    button.node().name = offered->id;
    button.label->SetText(offered->Name());
    LabRows::FillCell(UI::QueltTick::Add(button));
  }
}

}  // namespace

void LabRows::Build(Node& parent, const LabObject& lab, const ParamDef& param, const Json& value, bool enabled,
                    const Set& set, const Set& moving) {
  if (!param.limit.empty()) {
    // The limit names another number of the object that caps the maximum: with a maximum of 100
    // and a limit that stands at 50, the row ends at 50. The copy has no limit left, so the second
    // call goes straight on to the row.
    ParamDef fits = param;
    fits.limit.clear();
    fits.max = std::min(param.max, lab.Number(param.limit, param.max));
    return Build(parent, lab, fits, value, enabled, set, moving);
  }
  const Row row{parent, lab, param, value, set, moving, param.LabelKey(lab.kind)};
  if (!enabled) return Read(row);
  switch (param.type) {
    case ParamType::Bool: return Switch(row);
    case ParamType::Number: return Number(row);
    case ParamType::Choice: return Choice(row);
    case ParamType::Substance: return Substance(row);
    case ParamType::Substances: return Substances(row);
    default: return Write(row);
  }
}

std::string LabRows::ValueWords(const LabObject& lab, const ParamDef& param, const Json& value) {
  if (value.is_null()) return QueltLoc::Get("lab.value.none");
  switch (param.type) {
    case ParamType::Bool: return QueltLoc::Get(value == true ? "lab.value.on" : "lab.value.off");
    case ParamType::Number: return NumberWords(param, NumberIn(value));
    case ParamType::Choice: {
      const std::string choice = AsText(value).value_or("");
      const std::string words = ChoiceWords(lab, param, choice);
      if (param.key != "colour") return words;
      return words + " · " + Numbers::Format(LabLight::Wavelength(choice), "0") + " nm";
    }
    case ParamType::Substance: {
      // An id for which no substance is found reads as empty here, whereas the list of substances
      // below shows such an id as it stands.
      const SubstanceDef* substance = LabSubstances::Get(AsText(value).value_or(""));
      return substance ? substance->Name() : QueltLoc::Get("lab.value.empty");
    }
    case ParamType::Substances: {
      std::string names;
      for (const Json& id : value.is_array() ? value : Json::array()) {
        const std::string plain = AsText(id).value_or("");
        const SubstanceDef* substance = LabSubstances::Get(plain);
        names += (names.empty() ? "" : ", ") + (substance ? substance->Name() : plain);
      }
      return names.empty() ? QueltLoc::Get("lab.value.none") : names;
    }
    default: return AsText(value).value_or(WriteJson(value));
  }
}

float LabRows::Round(const ParamDef& param, float number) {
  // Steps count from 0, not from the minimum: 0.37 with step 0.05 is 7.4 steps, so 7, and gives
  // 0.35. The second rounding removes the stray digits that multiplying floats leaves behind. It
  // is the only one when there is no step.
  if (param.step > 0) number = param.step * Numbers::Round(number / param.step);
  return Numbers::Round(number * 1000) / 1000;
}

ParamDef LabRows::Angle(const LabObject& lab) {
  ParamDef angle;
  angle.key = "angle";
  angle.type = ParamType::Number;
  angle.def = 0;
  angle.min = -180;
  angle.max = 180;
  angle.step = std::max(1.0f, LabTurn::Step(lab));
  angle.unit = "°";
  angle.live = true;
  return angle;
}

void LabRows::AccessIcon(Node& row, LabObject& lab, const ParamDef& param, const Action<>& changed) {
  struct Rule {
    const char *icon, *tip, *next;
  };
  // Indexed by the number of the present `Access`, so the order must be that of the enum. `next`
  // holds the letter to save for the state after this one: hidden goes to visible, visible to
  // changeable, and changeable back to hidden.
  static constexpr Rule rules[]{{"visibility_off", "lab.access.hidden", "v"},
                                {"visibility", "lab.access.visible", "c"},
                                {"edit", "lab.access.changeable", "h"}};
  const Access access = lab.AccessOf(param.key);
  const Rule& rule = rules[static_cast<size_t>(access)];
  auto go = [&lab, key = param.key, next = std::string(rule.next), changed] {
    // Read at the click and not when the row was built, so that what has changed in the block
    // since then isn't overwritten.
    LabBlock block = lab.Block();
    block.access[key] = next;
    lab.Save(block);
    changed();
  };
  QueltButton& button = CreatorUI::IconButton(row, "Access", rule.icon, rule.tip, {&lab, go}, ControlSize::Small,
                                              ButtonVariant::Secondary);
  button.SetSelected(access == Access::Changeable);
  button.node().SetIndex(0);
}

void LabRows::Fit(Label& label, float most) {
  label.SetWrap(false).SetOverflow(Overflow::Ellipsis);
  // Measured after wrapping is off, so this is the width of the whole text on one line. A label of
  // 120 with `most` at 200 keeps its 120.
  if (most > 0) Factory::Size(label).SetPreferredWidth(std::min(most, label.Preferred().x));
}

void LabRows::FillCell(QueltButton& button) {
  Factory::FillWidth(button);
  Fit(*button.label);
}

}  // namespace Quelt::Interactables
