/*
 * Builds the controls that the creator's panels are made of, from switches and choices to fields,
 * foldouts and badges. Each builder makes its nodes below a given parent and hands back the part
 * that a caller goes on working with. Several are made from others: Tabs restyles a Choice, Area
 * and SearchBox start from a Field, and SliderRow from a LabelledRow. Starting values go in
 * through SetQuietly, apart from the changes that people make. Small components on the nodes keep
 * what is needed later, such as a slider's words, and the keys of open foldouts lie in one shared
 * set.
 */
#include <set>

#include "app/interface/cards/QueltCardFeel.h"
#include "app/interface/kit/QueltIconSprites.h"
#include "app/interface/kit/QueltNumbers.h"
#include "app/interface/kit/QueltPaper.h"
#include "app/interface/kit/QueltSprites.h"
#include "app/interface/notices/QueltTooltip.h"
#include "app/interface/panels/CardGround.h"
#include "app/interface/panels/ComesIntoSight.h"
#include "app/interface/panels/CreatorUI.h"
#include "app/interface/panels/FieldName.h"
#include "app/interface/panels/FitRow.h"
#include "app/interface/panels/LeadingField.h"
#include "app/interface/panels/LitStage.h"
#include "app/interface/panels/QueltGridFit.h"
#include "app/interface/screen/DeviceManager.h"
#include "app/interface/screen/QueltFingerSize.h"
#include "app/interface/screen/QueltPhoneSize.h"
#include "app/interface/widgets/QueltButtonGround.h"
#include "app/interface/widgets/QueltColourPicker.h"
#include "app/interface/widgets/QueltPasswordReveal.h"
#include "app/interface/widgets/QueltSwitch.h"
#include "base/Text.h"
#include "engine/interface/canvas/BelongsTo.h"
#include "engine/interface/controls/DropDown.h"
#include "engine/interface/controls/TextField.h"

// The controls of the creator's panels.

namespace Quelt::Creator {

using Factory = UI::QueltUIFactory;
using UI::QueltIconSprites;

namespace {

void Explain(Component& on, std::string_view tipKey) {
  if (!tipKey.empty()) UI::QueltTooltipTarget::Explain(&on, tipKey);
}

std::string NameOr(std::string_view key, const char* otherwise) { return std::string(key.empty() ? otherwise : key); }

// A width of 0 or more is fixed; a negative one means that the node takes the room left over.
void FixedOrWide(Node& node, float width) {
  if (width >= 0)
    Factory::Size(node, width, -1, 0);
  else
    Factory::Size(node, -1, -1, 1);
}

// A button that is only a place to click: somebody else says how it looks.
::Button& Plain(Node& node, Graphic& target) {
  // Tinting is off, so a press leaves the colour of the target alone: a ClickArea has to stay
  // invisible.
  return node.Add<::Button>([&](::Button& made) {
    made.target = target;
    made.tinted = false;
  });
}

Image& ClickArea(Node& node) {
  // It is fully transparent but still an image, because the pointer needs a graphic to land on.
  return node.Add<Image>([](Image& made) { made.SetColor({0, 0, 0, 0}); });
}

// Icons and tips may be fewer than the choices: past the end, a choice gets an empty key.
std::string_view At(const CreatorUI::Keys& keys, size_t i) { return i < keys.size() ? keys[i] : std::string_view(); }

// Makes the buttons one choice. Each listener knows its own index, selects that button, deselects
// the rest and only then reports. Pressing the chosen one reports it again.
void ChooseAmong(const std::vector<QueltButton*>& buttons, const Action<int>& changed) {
  for (size_t i = 0; i < buttons.size(); ++i) {
    // Every listener has its own list, made anew here because it is moved into the lambda. It
    // holds Refs that are checked before use, since a button may be gone when another is pressed.
    std::vector<Ref<QueltButton>> all(buttons.begin(), buttons.end());
    buttons[i]->clicked.Listen(Action<>(buttons[i], [all = std::move(all), chosen = static_cast<int>(i), changed] {
      for (size_t j = 0; j < all.size(); ++j) {
        if (all[j]) all[j]->SetSelected(static_cast<int>(j) == chosen);
      }
      changed(chosen);
    }));
  }
}

// On phones, signs beside the words of choices go where one of the words would be cut.
class WordsBeforeSigns final : public Component {
 public:
  std::vector<Ref<QueltButton>> buttons;
  void OnLateFrame() override {
    // Goes on only if the layout was arranged anew since the last look: exchange stores the
    // present value and gives the one before.
    if (std::exchange(*seen_, Layout::Arranged()) == Layout::Arranged()) return;
    if (std::ranges::none_of(buttons, [](const auto& one) { return one && one->label->layout().cut(); })) return;
    // One cut word is enough to hide all signs, so the choices stay alike. Nothing here brings
    // them back.
    for (const Ref<QueltButton>& one : buttons) {
      if (one && one->iconImage) one->iconImage->node().SetActive(false);
    }
    Rest();
  }

 private:
  Live<uint32_t> seen_;
};

// The choices lie on one plate, and only the chosen one stands out.
void ShareGround(Box& row, const std::vector<QueltButton*>& buttons) {
  // The plate has to differ from what it lies on: Surface on sunken ground, SurfaceSunken
  // elsewhere. The parent is asked, because the row is only now getting its plate.
  const bool sunken = GroundOf(*row.node().parent()) == ColorRole::SurfaceSunken;
  Image& plate = row.node().Add<Image>([](Image& made) { made.pointerTarget = false; });
  plate.SetSprite(UI::QueltSprites::Rounded(12)).SetMode(Image::Mode::Sliced);
  row.node().Add<UI::QueltThemedImage>(
      [&](UI::QueltThemedImage& themed) { themed.role = sunken ? ColorRole::Surface : ColorRole::SurfaceSunken; });
  for (QueltButton* button : buttons) UI::QueltButtonGround::Set(*button, UI::QueltButtonGround::Kind::Shared);
}

// The words beside a switch turn it as well.
struct SwitchWords final : Component, ClickHandler {
  Ref<Toggle> toggle;
  void OnPointerClick(PointerEvent& event) override {
    // The toggle handles the click itself, so a press on the words reaches the same listeners as
    // one on the switch.
    if (toggle) toggle->OnPointerClick(event);
  }
};

// What a slider's value is called, beside it.
struct SliderWords final : Component {
  Ref<Label> label;
  CreatorUI::Say say;
  // Those who say it write numbers as the program does; people read them as their language writes them.
  std::string Now(float value) const {
    std::string words = say ? say(value) : "";
    const char point = UI::QueltNumbers::Shown().point.front();
    // Only a '.' between two digits is a decimal point. Where ',' is shown, "1.5 s." becomes "1,5
    // s.", and its last stop stays. The bounds make sure that both neighbours exist, and writing i
    // + 1 < size instead of size - 1 keeps an empty text from wrapping around to a huge number.
    for (size_t i = 1; i + 1 < words.size(); ++i) {
      if (words[i] == '.' && std::isdigit(static_cast<unsigned char>(words[i - 1])) &&
          std::isdigit(static_cast<unsigned char>(words[i + 1])))
        words[i] = point;
    }
    return words;
  }
};

// The keys of the foldouts that stand open. Foldout looks here when it builds, so a panel that is
// built again shows the same ones open. The transparent comparison finds a string_view without
// making a string of it.
PerRun<std::set<std::string, std::less<>>> foldsOpen;

}  // namespace

// ---- switches and choices

Toggle& CreatorUI::SwitchRow(Node& parent, std::string_view labelKey, std::string_view hintKey, bool on,
                             const Action<bool>& changed, std::string_view tipKey) {
  // With QuietHints, and not on mobile, the hint becomes the tooltip of the row instead of a line
  // below its name. A tip key that was given is kept.
  if (QuietHints && !DeviceManager::IsMobile() && !hintKey.empty()) {
    if (tipKey.empty()) tipKey = hintKey;
    hintKey = {};
  }
  Box& row = Factory::Rect(parent, NameOr(labelKey, "Switch"));
  const float air = hintKey.empty() ? 0 : 4;  // or the hint would be as near to the next name as to its own
  row.node().Add<RowLayout>().SetSpacing(12).SetPadding({0, 0, air, air}).SetAlign(Align::MiddleLeft);
  row.node().Add<BelongsTo>().side = BelongsTo::Itself;
  Factory::Size(row, -1, -1, parent.Get<RowLayout>() ? 0 : 1);  // beside others, it is as wide as it needs
  Box& words = Column(row, "Words", 3);
  FieldName(words, labelKey).SetWrap(true);
  if (!hintKey.empty()) Hint(words, hintKey);
  Toggle& toggle = Factory::Switch(row, "Switch", "", true);
  Factory::Size(toggle, 52, 32, 0);
  toggle.SetQuietly(on);
  toggle.node().Get<UI::QueltSwitch>()->Refresh(true);
  words.node().Add<Visual>();  // labels let the pointer through
  row.node().Add<SwitchWords>().toggle = toggle;
  if (changed) toggle.changed.Listen(changed);
  Explain(row, tipKey);
  return toggle;
}

std::vector<QueltButton*> CreatorUI::Choice(Node& parent, std::string name, const Keys& keys, int chosen,
                                            const Action<int>& changed, const Keys& icons, const Keys& tipKeys) {
  Box& row = Factory::Rect(parent, std::move(name));
  Factory::Row(row, 6, {3, 3, 3, 3});
  Factory::Size(row, -1, 38);
  std::vector<QueltButton*> buttons;
  for (size_t i = 0; i < keys.size(); ++i) {
    QueltButton& button =
        Button(row, keys[i], ButtonVariant::Secondary, At(icons, i), {}, ControlSize::Small, At(tipKeys, i));
    button.node().name = "Choice" + std::to_string(i);
    Factory::FillWidth(button);
    // An index outside the keys, such as -1, leaves all choices unselected.
    button.SetSelected(static_cast<int>(i) == chosen);
    buttons.push_back(&button);
  }
  ShareGround(row, buttons);
  if (!icons.empty() && UI::QueltPhoneSize::IsPhone())
    row.node().Add<WordsBeforeSigns>([&](WordsBeforeSigns& made) { made.buttons = {buttons.begin(), buttons.end()}; });
  // This comes last, as each listener needs the complete list; the buttons were built with an
  // empty press until now.
  ChooseAmong(buttons, changed);
  return buttons;
}

std::vector<QueltButton*> CreatorUI::Tabs(Node& parent, std::string name, const Keys& keys, int chosen,
                                          const Action<int>& changed, const Keys& icons) {
  const std::vector<QueltButton*> tabs = Choice(parent, std::move(name), keys, chosen, changed, icons);
  // Replaces the Shared ground that Choice has just set, so it has to come after it.
  for (QueltButton* tab : tabs) UI::QueltButtonGround::Set(*tab, UI::QueltButtonGround::Kind::Tab);
  // The row is reached through its first tab, so an empty list must leave before that.
  if (tabs.empty()) return tabs;
  Node& row = *tabs[0]->node().parent();
  row.Get<Image>()->SetEnabled(false);  // the plate of values
  // Phones keep the equal widths that Choice gave the tabs.
  if (UI::QueltPhoneSize::IsPhone()) return tabs;
  // Each is as wide as its words, and the first ones begin where the page does.
  for (QueltButton* tab : tabs) Factory::FillWidth(*tab, 0);
  // The first tab's own inset is taken back on the left, so that its words, not its edge, begin
  // where the page does: an inset of 12 gives a padding of -12.
  row.Get<RowLayout>()->SetPadding({-tabs[0]->node().Get<RowLayout>()->padding().left, 3, 3, 3});
  return tabs;
}

std::vector<QueltButton*> CreatorUI::ChoiceGrid(Node& parent, std::string name, const Keys& keys, int chosen,
                                                int columns, const Action<int>& changed, const Keys& tipKeys) {
  constexpr float Gap = 6;
  Box& column = Column(parent, std::move(name), Gap, {3, 3, 1, 1});
  // A row and the gap below it are together as high as a finger needs, but the row is never lower
  // than 36. If Millimetres gives 50, the row is 44 high.
  const float high = std::max(36.0f, UI::QueltFingerSize::Millimetres(parent, UI::QueltFingerSize::Row) - Gap);
  Box* row = nullptr;
  std::vector<QueltButton*> buttons;
  for (size_t i = 0; i < keys.size(); ++i) {
    // A row begins at each multiple of the columns: with 3, at the choices 0, 3 and 6. The first
    // pass always makes one, so the pointer is set before it is used. A column count of 0 or less
    // is taken as 1, which also prevents a division by zero.
    if (i % static_cast<size_t>(std::max(columns, 1)) == 0) {
      row = &Row(column, "Row", Gap, high);
      row->node().Get<RowLayout>()->SetExpand(true, false);
    }
    QueltButton& button = Button(*row, keys[i], ButtonVariant::Secondary, "", {}, ControlSize::Small, At(tipKeys, i));
    button.node().name = "Choice" + std::to_string(i);
    Factory::FillWidth(button);
    // All prefer the same small width and grow from there, so long words do not make their column
    // wider than the others.
    Factory::Size(button, 10);
    button.label->SetOverflow(Overflow::Ellipsis);
    button.SetSelected(static_cast<int>(i) == chosen);
    buttons.push_back(&button);
  }
  // The column is given, not a row, so that all lines of choices lie on one plate.
  ShareGround(column, buttons);
  ChooseAmong(buttons, changed);
  return buttons;
}

// ---- rows with a label

Box& CreatorUI::LabelledRow(Node& parent, std::string_view labelKey, float labelWidth, std::string_view tipKey) {
  Box& row = Row(parent, NameOr(labelKey, "Row"), 12);
  Factory::Size(row).SetMinHeight(40);  // higher, where its words or what stands beside them take several lines
  row.node().Add<BelongsTo>().side = BelongsTo::Itself;
  // BelowField reads this width back from the first child of the row, and AmongFields adds 12 to
  // it, which is the spacing of this row. So the label has to stay first, and the two distances
  // have to stay equal.
  Factory::Size(FieldName(row, labelKey), labelWidth);
  // Without a key of its own, a tooltip says what stands under the label's key.
  if (!tipKey.empty() || UI::QueltTooltipTarget::Explained(labelKey) != labelKey)
    UI::QueltTooltipTarget::Explain(&row, tipKey);
  return row;
}

Slider& CreatorUI::SliderRow(Node& parent, std::string_view labelKey, float from, float to, float value, Say say,
                             const Action<float>& changed, float labelWidth, std::string_view tipKey) {
  Box& row = LabelledRow(parent, labelKey, labelWidth, tipKey);
  Slider& bar = Factory::Slider(row, "Bar", value);
  bar.SetRange(from, to);
  // Set once more, because the bar was built with this value before it knew its range.
  bar.SetQuietly(value);
  Factory::Size(bar, -1, 24, 1);
  // The line begins where the other fields of its column do, and is no louder than they are.
  for (const char* part : {"Track", "Fill Area"})
    bar.node().Child(part)->Get<Box>()->SetOffsetMin({0, -3}).SetOffsetMax({0, 3});
  bar.node().Child("Fill Area/Fill")->Get<UI::QueltThemedImage>()->SetRole(ColorRole::TextSecondary);
  ::Label& words = Words(row, "", TextRole::BodySmall);
  words.SetAlign(AlignX::Right, AlignY::Middle).SetWrap(false);
  constexpr float Figure = 52, BesideKnob = 10;  // which reaches beyond the end of its bar
  Factory::Size(words, Figure + (UI::QueltPhoneSize::IsPhone() ? BesideKnob : 0), 22, 0);
  bar.node().Add<SliderWords>([&](SliderWords& made) {
    made.label = words;
    made.say = std::move(say);
  });
  // The words were made empty. This fills them for the first time, and needs the SliderWords that
  // were added just above.
  SayValue(bar);
  UI::QueltSliderTyping::Attach(&bar, &words);
  // The words are renewed before the caller hears of the change, so they already show the new
  // value when its listener runs.
  bar.changed.Listen(Action<float>(&bar, [&bar, changed](float now) {
    SayValue(bar);
    changed(now);
  }));
  return bar;
}

// Does nothing for a bar without SliderWords or without a say; its words then stay as they are.
void CreatorUI::SayValue(Slider& bar) {
  auto* words = bar.node().Get<SliderWords>();
  if (words && words->label && words->say) words->label->SetText(words->Now(bar.value()));
}

DropDown& CreatorUI::Dropdown(Node& parent, const std::vector<std::string>& choices, int chosen,
                              const Action<int>& changed, float width) {
  DropDown& dropdown = Factory::Dropdown(parent);
  // An icon takes the place of the built-in arrow. CalmFields looks for it by the name
  // "ArrowImage" to move it, so the two must agree on that name.
  if (Node* arrow = dropdown.node().Child("Arrow")) {
    arrow->SetActive(false);
    Image& image = QueltIconSprites::Make(dropdown, "ArrowImage", "expand_more", 20,
                                          UI::QueltPaper::At(dropdown.node(), ColorRole::TextMuted));
    image.box().SetAnchors({1, 0.5f}).SetPivot({1, 0.5f}).SetAnchoredPosition({-12, 0});
    Loose(image);
  }
  dropdown.SetOptions(choices);
  // A negative index stands for no choice: -1 sets the first option here, and ShowNone then shows
  // the prompt in its place.
  dropdown.SetQuietly(std::max(chosen, 0));
  if (chosen < 0) dropdown.ShowNone(QueltLoc::Get("list.choose"));  // the chosen one is gone: each other can be
  if (changed) dropdown.changed.Listen(changed);
  Factory::Size(dropdown, -1, 38);
  FixedOrWide(dropdown, width);
  FitRow(parent);
  return dropdown;
}

// ---- text

TextField& CreatorUI::Field(Node& parent, std::string_view placeholderKey, std::string_view value,
                            const Action<const std::string&>& committed, float width, bool numbers, float height) {
  // The root has to be called "Field", because FieldBoxOf looks for that name from the text box
  // upwards.
  UI::QueltFieldRefs built = Factory::Field(parent, "Field", "", placeholderKey);
  built.root.node().Child("Label")->SetActive(false);
  Factory::Size(built.input, -1, height);
  if (numbers) built.input.SetContent(TextField::Content::Decimal);
  built.input.SetQuietly(value);
  // A field that was only looked into must not write over changes of others.
  if (committed) {
    built.input.ended.Listen(
        Action<const std::string&>(&built.input, [input = &built.input, committed](const std::string& text) {
          if (input->altered()) committed(text);
        }));
  }
  FixedOrWide(built.root, width);
  FitRow(parent);
  return built.input;
}

TextField& CreatorUI::Area(Node& parent, std::string_view placeholderKey, std::string_view value,
                           const Action<const std::string&>& committed, float height) {
  TextField& field = Field(parent, placeholderKey, "", committed, -1, false, height);
  Multiline(field);
  field.SetQuietly(value);  // now that it can hold several lines
  return field;
}

void CreatorUI::Multiline(TextField& field) {
  field.SetLines(TextField::Lines::EnterBreaks);
  // The text and its placeholder are wrapped and aligned alike, or typing would begin somewhere
  // else than the hint stood.
  field.label()->SetWrap(true).SetAlign(AlignX::Left, AlignY::Top);
  if (auto* hint = dynamic_cast<::Label*>(field.placeholder())) hint->SetWrap(true).SetAlign(AlignX::Left, AlignY::Top);
  // Only the padding above and below changes, to 11. The sides are read back and kept as they
  // were.
  if (Node* row = field.node().Child("Row")) {
    auto& layout = *row->Get<RowLayout>();
    layout.SetPadding({layout.padding().left, layout.padding().right, 11, 11});
  }
}

TextField& CreatorUI::SearchBox(Node& parent, const Action<const std::string&>& changed, float width) {
  // SearchRow finds this row by its name, so that OfferSearch can hide all of it.
  Box& row = Row(parent, "Search", 0, 38);
  // No action for the end of typing is given: a search listens to each change instead, below.
  TextField& field = Field(row, "list.search", "", {}, width);
  ShowItSearches(field);
  if (changed) field.changed.Listen(changed);
  // Field has fitted only the inner row; this does the same for the one the caller gave.
  FitRow(parent);
  return field;
}

namespace {
// Begins with the node itself and goes up through its parents; null if none has the name.
Node* AboveNamed(Node& from, std::string_view name) {
  for (Node* node = &from; node; node = node->parent()) {
    if (node->name == name) return node;
  }
  return nullptr;
}
}  // namespace

Node& CreatorUI::FieldBoxOf(TextField& box) {
  if (Node* field = AboveNamed(box, "Field")) return *field;
  // Without a "Field" above, this climbs to the node just below the root, so there is always a
  // result. A box with no parent gives itself.
  Node* top = &box.node();
  while (top->parent() && top->parent()->parent()) top = top->parent();
  return *top;
}

Node& CreatorUI::SearchRow(TextField& box) {
  Node* row = AboveNamed(box, "Search");
  return row ? *row : box.node();
}

void CreatorUI::OfferSearch(TextField& box, size_t things) {
  // SearchRow gives the box itself when no "Search" stands above it, and then its whole field is
  // shown or hidden instead. A box with text in it stays even over a short list, or nobody could
  // clear what narrows it.
  Node& row = SearchRow(box);
  (&row == &box.node() ? FieldBoxOf(box) : row).SetActive(IsLong(things) || !box.text().empty());
}

bool CreatorUI::Finds(std::string_view words, std::string_view typed) {
  // Blanks around the typed words do not count, so blanks alone find everything. Both sides are
  // folded alike, and a match may begin anywhere in the words.
  const std::string wanted = Text::Trim(typed);
  return wanted.empty() || Text::Folded(words).find(Text::Folded(wanted)) != std::string::npos;
}

// ---- sections and badges

Box& CreatorUI::Foldout(Node& parent, std::string_view key, std::string_view titleKey, float spacing) {
  // The key alone decides, so two foldouts with the same key share what is remembered.
  const bool open = foldsOpen->contains(key);
  Box& row = Row(parent, "Fold_" + std::string(key), 8, 36);
  Image& area = ClickArea(row);
  Image& mark = Icon(row, open ? "expand_more" : "chevron_right", 22);
  Factory::Size(Label(row, titleKey, TextRole::BodyStrong, ColorRole::TextSecondary), -1, 30, 1);
  Box& body = Column(parent, "FoldBody_" + std::string(key), spacing);
  body.node().SetActive(open);
  // The body and the mark are held by reference and have to live as long as this can be called.
  // The key is copied, since the text behind a string_view may be gone by then.
  Plain(row, area).clicked.Listen(Action<>(&body, [&body, &mark, key = std::string(key)] {
    // What is on the screen decides, not the set, which another foldout with this key may have
    // changed.
    const bool opens = !body.node().active();
    if (opens)
      foldsOpen->insert(key);
    else
      foldsOpen->erase(key);
    // The body has to be active before its entrance is played and the list scrolls to it; closing
    // needs neither.
    body.node().SetActive(opens);
    QueltIconSprites::Set(&mark, opens ? "expand_more" : "chevron_right");
    if (!opens) return;
    UI::QueltStagger::Play(&body.node(), 10, 0.012f);
    // It scrolls on the fourth late frame from now, after the layout has been updated.
    body.node().Need<ComesIntoSight>().Begin();
  }));
  return body;
}

Image& CreatorUI::Dot(Node& parent, Color colour, float size, bool round) {
  Box& box = Factory::Rect(parent, "Dot");
  box.SetSize({size, size});
  Image& image = box.node().Add<Image>([](Image& made) { made.pointerTarget = false; });
  // A square dot has corners of 28 percent of its side: at a size of 10, 2.8 is rounded to 3.
  if (round)
    image.SetSprite(UI::QueltSprites::Circle(64));
  else
    image.SetSprite(UI::QueltSprites::Rounded(Numbers::RoundToInt(size * 0.28f))).SetMode(Image::Mode::Sliced);
  image.SetColor(colour);
  // The same size again for a layout, without stretching. The one set above serves where a dot is
  // placed by hand, as in Swatches.
  Factory::Size(box, size, size, 0, 0);
  return image;
}

namespace {

// Gives the first letters of the last two words, or one letter for a single word: "Anna Maria
// Berg" becomes "MB" and "Ann-Lee" becomes "AL". A name with nothing but separators gives "?".
std::string LettersOf(std::string_view name) {
  // It begins with one empty word, so that back() is valid at the first character. Separators at
  // the ends or side by side leave empty words, which are erased below.
  std::vector<std::string> words(1);
  for (char32_t c : Text::Characters(name)) {
    if (c == ' ' || c == '-' || c == '\'' || c == U'\u2019') {
      words.emplace_back();
    } else {
      Text::Add(words.back(), c);
    }
  }
  std::erase(words, "");
  if (words.empty()) return "?";
  // Reads a whole character and not a byte, so a letter of several bytes is not cut apart.
  auto first = [](const std::string& word) {
    std::string letter;
    size_t at = 0;
    Text::Add(letter, Text::Read(word, at));
    return letter;
  };
  size_t at = 0;
  // A short word before something that is no letter counts as one: "Tom 7" gives "T". "Room 7"
  // gives "R7", as its first word has more than 3 characters.
  if (words.size() == 1 ||
      (words.size() == 2 && Text::Length(words[0]) <= 3 && !Text::IsLetter(Text::Read(words[1], at)))) {
    return Text::Upper(first(words[0]));
  }
  return Text::Upper(first(words[words.size() - 2]) + first(words.back()));
}

// The same for everybody who sees the name.
Color ColourOf(std::string_view name) {
  // The hash is unsigned, so it may wrap around without harm. Its start and factor must stay, or
  // every name would change its colour.
  uint32_t hash = 17;
  for (char16_t unit : Text::ToUtf16(name)) hash = hash * 31 + unit;
  // The remainder lies between -359 and 359 and is taken before abs, which could not hold the
  // opposite of the smallest integer. "A" gives 17 * 31 + 65 = 592, a remainder of 232 and a hue
  // of about 0.64.
  return UI::QueltColourPicker::FromHsv(static_cast<float>(std::abs(static_cast<int32_t>(hash) % 360)) / 360, 0.42f,
                                        0.78f);
}

}  // namespace

Box& CreatorUI::Initials(Node& parent, std::string_view name, float size) {
  const Color colour = ColourOf(name);
  Image& disc = Dot(parent, colour, size);
  disc.node().Add<UI::QueltPaper>();  // as the wall behind every portrait, and behind the one that may cover it
  // The disc is mostly background with 15 percent of the name's colour, while the letters start
  // from the full colour, adjusted by Legible.
  disc.SetColor(Lerp(UI::QueltPaper::At(disc.node(), ColorRole::Background), colour, 0.15f));
  Box& dot = disc.box();
  ::Label& letters = Factory::Text(dot, "Letters", TextRole::Subheading, "", LettersOf(name), Align::MiddleCenter);
  auto& themed = *letters.node().Get<UI::QueltThemedText>();
  // Size and colour are set by hand below, so the theme has to leave both alone. The letters are
  // 36 percent of the disc: 14.4 at a size of 40.
  themed.keepAuthoredSize = true;
  themed.manageColor = false;
  letters.SetWrap(false).SetTags(false).SetSize(size * 0.36f).SetColor(UI::QueltPaper::Legible(dot.node(), colour));
  Factory::Stretch(letters.box());
  return dot;
}

Box& CreatorUI::Pill(Node& parent, std::string_view words, Color fill, Color text, TextRole role) {
  Image& plate = Factory::Panel(parent, "Pill", ColorRole::SurfaceRaised, 12);
  // The theme would paint the panel in its role's colour; it is switched off so that the given
  // fill stays. The label gives up its themed colour for the same reason.
  plate.node().Get<UI::QueltThemedImage>()->SetEnabled(false);
  plate.SetColor(fill);
  Factory::Row(plate, 4, {10, 10, 3, 3}, Align::MiddleCenter);
  plate.node().Add<ContentFitter>().SetWidth(ContentFitter::Preferred);
  ::Label& label = Factory::Text(plate, "Text", role, "", words, Align::MiddleCenter);
  label.node().Get<UI::QueltThemedText>()->manageColor = false;
  label.SetWrap(false).SetTags(false).SetColor(text);
  return plate.box();
}

Box& CreatorUI::Swatches(Node& parent, const std::vector<std::string>& colours, std::string_view chosen,
                         const Action<const std::string&>& picked, float size) {
  // As far apart as fingers need them, they may take two lines, and have room to be larger.
  if (DeviceManager::IsMobile()) size = std::max(size, 32.0f);
  // Each cell is 6 larger than its dot, to leave room for the ring: on mobile, a size of 24
  // becomes 32 and its cell 38.
  Box& row = DeviceManager::IsMobile() ? Grid(parent, "Swatches", {size + 6, size + 6}, 6)
                                       : Row(parent, "Swatches", 6, size + 6);
  if (auto* fit = row.node().Get<QueltGridFit>()) fit->rows = QueltGridFit::Rows::Even;
  std::vector<Ref<Image>> rings;
  std::vector<::Button*> buttons;
  for (const std::string& colour : colours) {
    Box& swatch = Factory::Rect(row, "Swatch");
    Factory::Size(swatch, size + 6, size + 6, 0, 0);
    // All layers lie over the middle of the swatch, from the largest to the smallest. At a size of
    // 24, the ring is 30, the edge 24 and the fill 22, so 3 of the ring and 1 of the edge show on
    // each side.
    const auto centre = [](Box& part, float side) {
      Loose(part);
      part.SetAnchors({0.5f, 0.5f}).SetAnchoredPosition({}).SetSize({side, side});
    };
    Image& ring = Factory::Rect(swatch, "Ring").node().Add<Image>([](Image& made) { made.pointerTarget = false; });
    centre(ring.box(), size + 6);
    const Color shown = C(ColorRole::TextPrimary);
    // Every swatch has a ring, and the comparison gives its opacity: 1 for the chosen colour, 0
    // for others. Capitals make no difference, so "#FFAA00" matches "#ffaa00".
    ring.SetSprite(UI::QueltSprites::Circle(64)).SetColor(Alpha(shown, Text::Lower(colour) == Text::Lower(chosen)));
    // The word "none" is not read as a colour; it gets a neutral fill and a cross.
    const bool none = Text::Lower(colour) == "none";
    const Color fill = none ? C(ColorRole::SurfaceRaised, {0.5f, 0.5f, 0.5f, 1}) : UI::QueltTheme::Hex(colour);
    centre(Dot(swatch, Alpha(shown, 0.35f), size).box(), size);  // a thin edge: some are as dark as their ground
    Box& dot = Dot(swatch, fill, size).box();
    centre(dot, size - 2);
    if (none) {
      Image& cross = Icon(dot, "close", size * 0.6f, ColorRole::TextMuted);
      cross.box().SetAnchors({0.5f, 0.5f}).SetAnchoredPosition({});
    }
    buttons.push_back(&Plain(swatch, ClickArea(swatch)));
    rings.push_back(ring);
  }
  // The listeners wait until all rings exist, as each one copies the whole list.
  for (size_t i = 0; i < colours.size(); ++i) {
    buttons[i]->clicked.Listen(Action<>(buttons[i], [rings, i, picked, colour = colours[i]] {
      for (size_t j = 0; j < rings.size(); ++j) {
        // Compared by place and not by colour, so of two equal colours only the pressed one keeps
        // its ring.
        if (rings[j]) rings[j]->SetColor(Alpha(C(ColorRole::TextPrimary), i == j));
      }
      picked(colour);
    }));
  }
  return row;
}

Box& CreatorUI::EmptyState(Node& parent, std::string_view icon, std::string_view titleKey, std::string_view lineKey,
                           float height) {
  Box& column = Column(parent, "Empty", 10);
  column.node().Get<ColumnLayout>()->SetExpand(false, false).SetAlign(Align::MiddleCenter);
  // On a phone, 300 becomes 195, while 240 would give 156 and is raised to 180.
  if (UI::QueltPhoneSize::IsPhone()) height = std::max(height * 0.65f, 180.0f);  // or one has to scroll to its words
  Factory::Size(column, -1, height, 1);
  LitStage::Sign(column, icon);
  Label(column, titleKey, TextRole::Subheading).SetAlign(AlignX::Center, AlignY::Middle);
  ::Label& line = Label(column, lineKey, TextRole::BodySmall, ColorRole::TextSecondary);
  line.SetWrap(true).SetAlign(AlignX::Center, AlignY::Middle);
  // The line prefers a width of 420, but may shrink to 160 and wrap in a narrow panel.
  Factory::Size(line, -1, -1, 0).SetMinWidth(160).SetPreferredWidth(420);
  return column;
}

Box& CreatorUI::StatTile(Node& row, std::string_view value, std::string_view captionKey, std::string_view small) {
  Box& card = Card(row, "Stat", ColorRole::Transparent, 12, 0, 2);  // only what can be pressed has a plate
  card.node().Get<ColumnLayout>()->SetAlign(Align::UpperLeft);      // figures stand in line, whatever is below them
  // The same small preferred width for each tile lets them share the row evenly, however long
  // their figures are. A line below the caption raises the least height from 64 to 80.
  Factory::Size(card, 10, -1, 1).SetMinHeight(small.empty() ? 64 : 80);
  Words(card, value, TextRole::Title).SetWrap(false).SetTags(false).SetOverflow(Overflow::Ellipsis);
  if (!captionKey.empty())
    Label(card, captionKey, TextRole::BodySmall, ColorRole::TextSecondary).SetWrap(true).SetMaxLines(2);
  if (!small.empty()) Words(card, small, TextRole::Caption, ColorRole::TextMuted);
  return card;
}

}  // namespace Quelt::Creator
