/*
 * Builds the page of buttons, starting with a matrix of variants against states. For each pair
 * Buttons makes a real button and passes it to Hold, which drives it into the state by calling its
 * own handlers and setters. Below follow the sizes, full-width and chip buttons, and ones with a
 * component attached for copying or for the language. Row heads and cells share fixed column
 * widths, which is what keeps the matrix aligned.
 */
#include "app/gallery/Pages.h"
#include "app/gallery/Specimens.h"
#include "app/interface/cards/QueltCardFactory.h"
#include "app/interface/focus/QueltFocusRing.h"
#include "app/interface/widgets/QueltLanguageMenu.h"
#include "app/interface/widgets/QueltSmallWidgets.h"
#include "engine/interface/canvas/Group.h"

namespace Quelt::UI::Pages {

using Factory = QueltUIFactory;

namespace {

// An empty word makes Buttons build an icon button instead of one with text; the variant is then
// not read.
constexpr struct {
  std::string_view name, word;
  ButtonVariant variant;
} Variants[] = {{"Primary", "enter", ButtonVariant::Primary},
                {"Secondary", "share", ButtonVariant::Secondary},
                {"Ghost", "filters", ButtonVariant::Ghost},
                {"Danger", "delete", ButtonVariant::Danger},
                {"Success", "approve", ButtonVariant::Success},
                {"Link", "seeAll", ButtonVariant::Link},
                {"Icon", "", ButtonVariant::Icon}};
// These words are both the column captions and what Hold compares against, so renaming one here
// without Hold leaves its buttons looking at rest.
constexpr std::string_view States[] = {"rest", "hover", "pressed", "selected", "disabled", "focus"};
constexpr float FirstColumn = 92, StateColumn = 124, Line = 56;

// A button as it looks in a state that otherwise needs a hand: out of reach for the real pointer.
void Hold(QueltButton& button, std::string_view state) {
  // Returning before the group is added keeps the button at rest live, so it still answers the
  // real pointer.
  if (state == "rest") return;
  // Without this a pointer passing over would send its own enter and exit and undo the posed
  // state.
  button.node().Add<Group>([](Group& group) { group.SetBlocksHits(false); });
  // Silenced first, since the handlers called below could otherwise play their sounds while the
  // page is built.
  button.playSounds = false;
  auto event = Make<PointerEvent>();
  // A pressed button is entered first and then pressed, the order a real pointer gives.
  if (state == "hover" || state == "pressed") button.OnPointerEnter(*event);
  if (state == "pressed") button.OnPointerDown(*event);
  if (state == "selected") button.SetSelected(true);
  if (state == "disabled") button.SetInteractable(false);
  if (state == "focus") QueltFocusRing::Draw(button);
}

Node& Cell(Node& row, float width) {
  Node& cell = Factory::Rect(row, "Cell");
  Factory::Row(cell, 0, {}, Align::MiddleCenter);
  Factory::Size(cell, width, -1, 1);
  return cell;
}

}  // namespace

void Buttons(Node& sheet) {
  Node& matrix = Specimens::Section(sheet, "states");
  Factory::Column(matrix, 0, {24, 24, 16, 16});
  Node& head = Specimens::Row(matrix, 0);
  Factory::Size(head, -1, 36);
  // An empty cell as wide as the variant names, so that the captions start above the first state.
  Factory::Size(Factory::Rect(head, "Corner"), FirstColumn);
  for (std::string_view state : States) Specimens::Caption(Cell(head, StateColumn), state, Align::MiddleCenter);
  for (const auto& kind : Variants) {
    Node& row = Specimens::Row(matrix, 0);
    Factory::Size(row, -1, Line);
    Factory::Size(Specimens::Literal(row, kind.name, TextRole::BodySmall), FirstColumn);
    for (std::string_view state : States) {
      Node& cell = Cell(row, StateColumn);
      std::string name = std::string(kind.name) + " " + std::string(state);
      Hold(kind.word.empty() ? Factory::IconButton(cell, name, 0xF097, "gallery.edit")
                             : Factory::Button(cell, name, Specimens::Key(kind.word), kind.variant),
           state);
    }
  }

  Node& sizes = Specimens::Section(sheet, "sizes");
  Node& words = Specimens::Row(sizes);
  Node& icons = Specimens::Row(sizes);
  for (auto size : {ControlSize::Large, ControlSize::Medium, ControlSize::Small}) {
    Factory::Button(words, "Sized", "gallery.enter", ButtonVariant::Primary, size, 0xE037);
    Factory::Button(words, "Sized", "gallery.share", ButtonVariant::Secondary, size);
    Factory::IconButton(icons, "Sized", 0xEF7A, "gallery.search", size);
    Factory::IconButton(icons, "Sized", 0xE145, "gallery.add", size, ButtonVariant::Primary);
    Factory::IconButton(icons, "Sized", 0xF097, "gallery.edit", size).SetSelected(true);
  }

  Node& wide = Specimens::Section(sheet, "wideButtons");
  Factory::FillWidth(Factory::Button(wide, "Wide", "gallery.wide", ButtonVariant::Primary, ControlSize::Large));
  Node& chips = Specimens::Row(wide, 8);
  for (std::string_view chip : {"all", "images", "sounds", "documents"}) {
    // The chip for all gets no icon and is the one that starts selected; documents takes the last
    // branch.
    QueltCardFactory::Button(chips, "Chip", Specimens::Key(chip),
                             chip == "all"      ? ""
                             : chip == "images" ? "image"
                             : chip == "sounds" ? "music_note"
                                                : "description",
                             ButtonVariant::Secondary, 1, 36, 14)
        .SetSelected(chip == "all");
  }

  Node& special = Specimens::Row(Specimens::Section(sheet, "specialButtons"));
  QueltButton& copy =
      Factory::Button(special, "Copy", "gallery.copyLink", ButtonVariant::Secondary, ControlSize::Medium, 0xE14D);
  copy.node().Add<QueltCopyFeedback>();
  copy.clicked.Listen({&copy, [] { QueltClipboard::Copy("https://quelt.example/rooms/first-aid"); }});
  QueltButton& menu =
      Factory::Button(special, "Language menu", "", ButtonVariant::Secondary, ControlSize::Medium, 0xE894);
  // The button is made without a text key; its label is handed to the menu as currentLabel.
  menu.node().Add<QueltLanguageMenu>([&](QueltLanguageMenu& made) {
    made.currentLabel = menu.label;
    made.alignRight = false;
  });
  Factory::Button(special, "Next language", "gallery.nextLanguage", ButtonVariant::Ghost)
      .node()
      .Add<QueltLanguageToggle>();
}

}  // namespace Quelt::UI::Pages
