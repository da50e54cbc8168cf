/*
 * Builds inspector rows that show and change one value for a leading thing and the selected things
 * that go along with it. A Value pairs a read from one thing with a write to the whole group; a
 * row reads the leading thing, lets Differ compare the others with it, and leaves a fill behind
 * that Fill runs again after Gather has refreshed things_. Writes take one of two paths: Change
 * rewrites property text and sends it through PacedChanges, while Edit applies State to the edit
 * targets and records it in the session. Begin has to run before rows are added, since they need
 * page_ and things_[0], and Fill has to follow them, since rows don't show differences until then.
 */
#include "app/making/inspector/SelectionRows.h"

#include "app/interface/kit/LocalizedText.h"
#include "app/interface/kit/QueltNumbers.h"
#include "app/interface/kit/QueltTheme.h"
#include "app/interface/panels/CreatorLists.h"
#include "app/interface/panels/FieldName.h"
#include "app/interface/widgets/QueltColourPicker.h"
#include "app/interface/widgets/QueltSwitch.h"
#include "app/making/editing/QueltEditPresenter.h"
#include "app/making/editing/QueltEditTarget.h"
#include "app/making/editing/QueltRecordCommands.h"
#include "app/making/editing/together/EditTogether.h"
#include "app/making/inspector/PacedChanges.h"
#include "app/making/panels/InspectorTab.h"
#include "app/space/elements/QueltObjectRecord.h"
#include "base/Text.h"
#include "engine/interface/controls/DropDown.h"
#include "engine/interface/controls/FineStart.h"
#include "engine/interface/controls/Slider.h"
#include "engine/interface/controls/TextField.h"

namespace Quelt::Creator {

using Factory = UI::QueltUIFactory;
using UI::QueltNumbers;

namespace {

std::string Varies() { return QueltLoc::Get("inspector.varies"); }

}  // namespace

// ---- what is selected

void SelectionRows::Begin(Node& page, RuntimeMadeObject& object, Alike alike) {
  page_ = page;
  alike_ = std::move(alike);
  // The fills hold references to controls of the page they were made for, so they must go before
  // new rows add theirs.
  fills_.clear();
  selected_.clear();
  // The text starts empty, so Gather sees any other property text as new and parses it into props.
  things_.assign(1, {object, {}, {}});
  note_ = AddMany(page);
  Gather();
}

// Others come along while it is selected itself.
void SelectionRows::Gather() {
  // Outside editing the selection counts as empty, so companions from an earlier selection drop
  // out at the next Gather.
  const auto& selected = QueltEditPresenter::IsEditing() ? QueltEditPresenter::Instance->Session().Selections()
                                                         : std::vector<Ref<Editing::IEditTarget>>();
  // Compares the targets by identity and order. While the selection stays the same, the group
  // isn't built again, so alike_ isn't asked again either.
  if (!std::ranges::equal(selected, selected_, {}, &Ref<Editing::IEditTarget>::Get, &Ref<Editing::IEditTarget>::Get)) {
    selected_ = selected;
    // The leading thing keeps its place and its parsed props; the companions are collected anew
    // behind it.
    things_.resize(1);
    RuntimeMadeObject* own = object();
    for (const auto& one : selected_) {
      auto* target = dynamic_cast<QueltEditTarget*>(one.Get());
      // The leading thing is in things_ already and would otherwise be in there twice when it is
      // selected itself.
      if (own && target && &target->element() != own && target->IsAlive() && alike_(target->element()))
        things_.push_back({target->element(), {}, {}});
    }
    Note();
  }
  // Properties are parsed again when their text has changed. A thing whose element is gone is
  // passed over and keeps its last props.
  for (Thing& thing : things_) {
    if (!thing.element) continue;
    std::string text = PacedChanges::PropertiesOf(*thing.element);
    if (text == thing.text) continue;
    thing.props = Props::Read(text);
    thing.text = std::move(text);
  }
}

void SelectionRows::Note() {
  if (note_) SayMany(*note_, things_.size(), selected_.size());
}

::Label& SelectionRows::AddMany(Node& page) {
  ::Label& note = CreatorUI::Hint(page, "inspector.many", {0});
  note.node().name = "Many";
  note.node().SetActive(false);
  return note;
}

void SelectionRows::SayMany(::Label& note, size_t changes, size_t selected) {
  const int count = static_cast<int>(changes), all = static_cast<int>(selected);
  note.node().SetActive(all > 1);
  // With 3 selected and 2 of them alike, this says "inspector.many.some" with 2 and 3; with all 3
  // alike it says "inspector.many". A single selected thing hides the note.
  UI::LocalizedText::Say(&note, count == all ? "inspector.many" : "inspector.many.some", {count, all});
}

void SelectionRows::Fill() {
  if (!object() || !page_) return;
  Gather();
  // Sliders check this flag, so a change that reaches their listener while the fills run isn't
  // written back to the things.
  filling_ = true;
  for (const auto& fill : fills_) fill();
  filling_ = false;
}

void SelectionRows::Only(Node& row, std::function<bool()> shown) {
  // The condition is asked again at each Fill. The row is held by reference and has to live as
  // long as the fills do.
  OnFill([&row, shown = std::move(shown)] { row.SetActive(shown()); });
}

// ---- changing it

void SelectionRows::Change(const std::function<void(const Thing&, Props&)>& change, bool paced) {
  for (Thing& thing : things_) {
    if (!thing.element || thing.element->beingDeleted) continue;
    if (changing) changing(*thing.element);
    // Reads the properties afresh, so that writing one field doesn't take back what somebody else
    // changed since the last Fill.
    thing.props = Props::Read(PacedChanges::PropertiesOf(*thing.element));
    // Taken from the parsed props and not from the raw text, so a mere difference in how the text
    // is written doesn't count as a change.
    const std::string before = thing.props.Write();
    change(thing, thing.props);
    // Page numbers start at 1: a change that leaves 0 here is sent as 1.
    thing.props.page = std::max(thing.props.page, 1);
    if (std::string after = thing.props.Write(); after != before) PacedChanges::Send(*thing.element, after, paced);
  }
}

// What is selected but lacks such a page keeps what it has.
void SelectionRows::Edit(const std::function<void(State&)>& change) {
  std::vector<Editing::EditStateStep> steps;
  std::vector<QueltRecordStep> stood;  // what may fall now
  int skipped = 0;
  for (const Thing& thing : things_) {
    const Ref<Editing::IEditTarget> target(thing.element ? thing.element->node().Get<QueltEditTarget>() : nullptr);
    if (!Editing::IEditTarget::Lives(target)) continue;
    // These are counted for the notice at the end. Things without a living target are passed over
    // without being counted.
    if (!target->CanWrite()) {
      ++skipped;
      continue;
    }
    if (changing) changing(*thing.element);
    const State before = target->State();
    State after = before;
    change(after);
    // A thing that has the wanted state already gets no step, and if that goes for the whole
    // group, nothing is recorded.
    if (after == before) continue;
    // Other physics can set a thing moving, so its record has to be captured before ApplyState
    // below; afterwards it might show a place the thing has fallen to.
    if (!(after.Physics == before.Physics)) {
      if (auto record = QueltObjectRecord::Capture(*thing.element))
        stood.push_back({thing.element->objectApiID, thing.element, std::move(record), nullptr});
    }
    target->ApplyState(after);
    // The state is read back from the target, so the step holds what it really took on and not
    // what was asked for.
    steps.push_back({target, before, target->State()});
  }
  auto& session = QueltEditPresenter::Ensure().Session();
  if (!steps.empty()) {
    // The state command has to stay the first part, because StaleWith::First refers to it.
    std::vector<Own<Editing::IEditCommand>> parts{Make<Editing::EditStateCommand>(std::move(steps))};
    if (!stood.empty()) parts.push_back(Make<QueltPlaceAgain>(std::move(stood)));
    session.Record(Make<Editing::EditTogether>(std::move(parts), Editing::EditTogether::StaleWith::First));
  }
  const int count = static_cast<int>(things_.size());
  // With 3 things of which 1 can't be written, the notice gets 2 and 3.
  if (skipped) session.Announced(Editing::EditLocalizationKeys::PartlyApplied, {count - skipped, count});
}

const SelectionRows::State& SelectionRows::StateOf(const Thing& thing) {
  // Returned by reference for things without a target, so it has to outlive the call.
  static const State none;
  const auto* target = thing.element ? thing.element->node().Get<QueltEditTarget>() : nullptr;
  return target ? target->State() : none;
}

SelectionRows::Value<int> SelectionRows::OneOf(std::string Props::* field, std::vector<std::string> values) {
  return {[field, values](const Thing& thing) { return CreatorLists::PlaceIn(values, thing.props.*field); },
          [this, field, values](int chosen, bool paced) {
            // `chosen` indexes the list directly and must lie between 0 and values.size() - 1.
            // Options shown for it need the same order and number as `values`.
            Change([&](const Thing&, Props& props) { props.*field = values[static_cast<size_t>(chosen)]; }, paced);
          }};
}

// ---- rows

Node& SelectionRows::Slide(std::string_view key, float from, float to, CreatorUI::Say say, Value<float> value,
                           std::string_view tipKey) {
  // Shared by the words, the listener and the fill: while it is true the bar says that the values
  // differ instead of a number.
  auto varies = std::make_shared<bool>(false);
  Slider& bar = CreatorUI::SliderRow(
      *page_, key, from, to, value.read(leading()),
      [varies, say = std::move(say)](float now) { return *varies ? Varies() : say(now); }, {}, InspectorTab::LabelWidth,
      tipKey);
  bar.changed.Listen(Action<float>(&bar, [this, &bar, varies, write = value.write](float now) {
    if (filling_) return;
    *varies = false;
    // The flag has just been cleared, so the words are said again to show the number in place of
    // the "varies" text.
    CreatorUI::SayValue(bar);
    write(now, true);
  }));
  OnFill([this, &bar, varies, value] {
    // A bar in someone's hand stays where it is; a later Fill catches up with it.
    if (bar.held()) return;
    const float from = bar.min(), to = bar.max();
    float now = value.read(leading());
    // On a bar from 0 to 10, a differing 4 is shown at 4.001, and a differing 10 at 9.999, so the
    // nudge stays within the range.
    const bool differ = Differ(value);
    // A little beside the first one's: typing that very value is a change for the others.
    if (differ) now += (to - from) * (now < to ? 1e-4f : -1e-4f);
    // Compared after clamping: a value of 12 on a bar up to 10 counts as 10, and isn't set anew at
    // each Fill.
    if (bar.value() == std::clamp(now, from, to) && *varies == differ) return;
    *varies = differ;
    bar.SetQuietly(now);
    CreatorUI::SayValue(bar);
  });
  return *bar.node().parent();
}

Node& SelectionRows::SlideFine(std::string_view key, float from, float to, CreatorUI::Say say, Value<float> value) {
  Node& row = Slide(key, from, to, std::move(say), std::move(value));
  auto& bar = *row.Below<Slider>();
  bar.node().Add<FineStart>();
  // Slide gave the bar its value before FineStart was there, so the same value is set once more
  // with it in place.
  bar.SetQuietly(bar.value());
  return row;
}

// If the selected things differ, one click turns it on for all.
Toggle& SelectionRows::Turn(std::string_view key, Value<bool> value, std::string_view hintKey,
                            std::string_view tipKey) {
  Toggle& toggle = CreatorUI::SwitchRow(*page_, key, hintKey, value.read(leading()), {}, tipKey);
  toggle.changed.Listen(Action<bool>(&toggle, [write = value.write](bool on) { write(on, false); }));
  Node& varies = CreatorUI::Label(*toggle.node().parent()->Child("Words"), "inspector.varies", TextRole::Caption,
                                  ColorRole::TextMuted)
                     .node();
  varies.name = "Varies";
  varies.SetActive(false);
  OnFill([this, &toggle, &varies, value] {
    // Differing things show as off: with two on and one off, the next click writes on to the three
    // of them.
    const bool differ = Differ(value), on = !differ && value.read(leading());
    // Set before the early return below, since "differs" and "off for the whole group" both leave
    // the toggle off and are told apart by this label alone.
    varies.SetActive(differ);
    if (toggle.isOn() == on) return;
    toggle.SetQuietly(on);
    toggle.node().Get<UI::QueltSwitch>()->Refresh(false);
  });
  return toggle;
}

Node& SelectionRows::Choose(std::string_view key, const Keys& options, Value<int> value, std::string_view tipKey) {
  Box& row = CreatorUI::LabelledRow(*page_, key, InspectorTab::LabelWidth, tipKey);
  std::vector<std::string> words;
  for (std::string_view option : options) words.push_back(QueltLoc::Get(option));
  DropDown& list = CreatorUI::Dropdown(row, words, value.read(leading()), {});
  list.changed.Listen(Action<int>(&list, [write = value.write](int now) { write(now, false); }));
  OnFill([this, &list, value] {
    // An open list is left alone, so that the choice doesn't shift under the pointer.
    if (list.isOpen()) return;
    // -1 stands for differing values. It is no option's place, so the list shows the "varies"
    // words with nothing chosen.
    const int now = Differ(value) ? -1 : value.read(leading());
    if (list.value() == now) return;
    if (now < 0)
      list.ShowNone(Varies());
    else
      list.SetQuietly(now);
  });
  return row;
}

Node& SelectionRows::Paint(std::string_view key, Value<Color> value) {
  Box& row = CreatorUI::LabelledRow(*page_, key, InspectorTab::LabelWidth);
  Image& swatch = Factory::Panel(row, "Swatch", ColorRole::SurfaceSunken, 6);
  // The swatch shows the value, so the theme must not paint its own colour over it.
  swatch.node().Get<UI::QueltThemedImage>()->SetEnabled(false);
  Factory::Size(swatch, -1, 26, 1);
  CreatorUI::Loose(Factory::Outline(swatch, "Edge", ColorRole::Border, 6));
  ::Label& code = CreatorUI::Words(row, "", TextRole::Caption);
  code.SetWrap(false).SetAlign(AlignX::Right, AlignY::Middle);
  Factory::Size(code, -1, 22, 0).SetMinWidth(60);
  auto varies = std::make_shared<bool>(false);
  auto show = [&swatch, &code, varies](const Color& color, bool differ) {
    *varies = differ;
    // The swatch is opaque even for a see-through colour; the written code beside it is made from
    // the colour as it is.
    swatch.SetColor(color.WithAlpha(1));
    code.SetText(differ ? Varies() : QueltElementProps::Written(color));
  };
  swatch.node()
      .Add<::Button>([&](::Button& made) {
        made.target = swatch;
        made.tinted = false;
      })
      .clicked.Listen(Action<>(&swatch, [&swatch, show, varies, write = value.write] {
        // If the things differ, blue moves by one step of 255 towards the middle: 0.2 goes up and
        // 0.8 goes down, so it stays between 0 and 1.
        Color start = swatch.color();
        // A little beside the first one's: typing that very number is a change for the others.
        if (*varies) start.b += start.b < 0.5f ? 1 / 255.0f : -1 / 255.0f;
        // True while Open runs, so that a call the picker makes in the course of opening doesn't
        // count as a choice.
        auto opening = std::make_shared<bool>(true);
        UI::QueltColourPicker::Open(
            start, &swatch.box(), Action<Color>(&swatch, [&swatch, show, varies, opening, write](Color now) {
              // Compared as hex, so differences too small to be written don't count. While the
              // things differ, even the same colour goes through, because it is new to some of
              // them.
              const bool same = UI::QueltTheme::ToHex(now) == UI::QueltTheme::ToHex(swatch.color());
              if (*opening || (same && !*varies)) return;
              // Shown before it is written: this clears `varies` and sets the swatch, which the
              // next call compares against.
              show(now, false);
              write(now, true);
            }));
        *opening = false;
      }));
  OnFill([this, show, value] { show(value.read(leading()), Differ(value)); });
  return row;
}

TextField& SelectionRows::Write(std::string_view key, int longest, Value<std::string> value) {
  FieldName(*page_, key);
  TextField& field = CreatorUI::Area(*page_, "inspector.varies", value.read(leading()), {});
  field.limit = longest;
  field.ended.Listen(Action<const std::string&>(&field, [this, &field, value](const std::string& typed) {
    // Typing the leading thing's own text again writes nothing if the group agrees on it, but does
    // if they differ, since the others then have to take it on.
    if (field.altered() && (Differ(value) || typed != value.read(leading()))) value.write(typed, false);
  }));
  OnFill([this, &field, value] {
    // Text that is being typed isn't replaced by what others change meanwhile.
    if (field.typing()) return;
    if (std::string now = Differ(value) ? "" : value.read(leading()); field.text() != now) field.SetQuietly(now);
  });
  return field;
}

// One that holds no number keeps what was. Where they differ, it is empty but for a dash.
TextField& SelectionRows::Number(Node& parent, Value<float> value, std::string_view format, float width) {
  TextField& field = CreatorUI::Field(parent, "inspector.varies.number", "", {}, width, true, 36);
  // `format` is a view that this closure keeps, so its characters have to live as long as the
  // field, as those of a literal do.
  auto said = [format](float number) { return QueltNumbers::Say(number, format); };
  // Compares numbers by how they are said: with "0.###", 1.0001 and 1.0004 both say 1 and don't
  // count as differing. It has no write, so calling that would throw.
  Value<std::string> words{[said, value](const Thing& thing) { return said(value.read(thing)); }, {}};
  field.ended.Listen(Action<const std::string&>(&field, [this, &field, value, words](const std::string& typed) {
    float number = 0;
    if (field.cancelled() || !field.altered() || !QueltNumbers::TryParse(typed, number)) return;
    // Typing the very words that stand for the value writes nothing, so a 1.0001 shown as 1 keeps
    // its hidden digits.
    if (Differ(words) || words.read(leading()) != typed) value.write(number, false);
    // Runs even when nothing was written, so that a typed 2.50 can turn back into the usual 2.5.
    Fill();
  }));
  OnFill([this, &field, words] {
    if (field.typing()) return;
    if (std::string now = Differ(words) ? "" : words.read(leading()); field.text() != now) field.SetQuietly(now);
  });
  return field;
}

}  // namespace Quelt::Creator
