/*
 * Shows the parts of the creator's panels on one gallery page: settings, text fields, badges,
 * things to choose from, an empty state and a dialog. Most of them are made once with sample
 * values and have no handler behind them. Two components hold what has to last: Chosen keeps the
 * cards, rows and field so that a press can change which is marked, and Dialogs owns the open
 * dialog. Both are added to the section they belong to and so live as long as it does.
 */
#include "app/gallery/Pages.h"
#include "app/gallery/Specimens.h"
#include "app/interface/kit/QueltNumbers.h"
#include "app/interface/panels/CardGround.h"
#include "app/interface/panels/PanelCards.h"
#include "app/interface/panels/PickField.h"
#include "app/interface/panels/Picker.h"

namespace Quelt::UI::Pages {

using Kit = Creator::CreatorUI;

namespace {

// Opens a dialog of the creator's, and keeps it as long as the page is there.
struct Dialogs final : Component {
  Live<Own<Kit::Modal>> modal;
  void Open() {
    modal = Kit::MakeModal("GalleryModal", "gallery.modal.title", 560);
    // One star goes through Live and the other through Own to the dialog itself.
    Kit::Modal& dialog = **modal;
    dialog.Kicker(QueltLoc::Get("gallery.welcome"));
    Kit::Label(*dialog.body, "gallery.modal.about", TextRole::Body, ColorRole::TextSecondary).SetWrap(true);
    Kit::Field(*dialog.body, "gallery.description.hint", "", {});
    Kit::Button(*dialog.footer, "common.cancel", ButtonVariant::Secondary, "", {this, &Dialogs::Close});
    Kit::Button(*dialog.footer, "gallery.publish", ButtonVariant::Primary, "check", {this, &Dialogs::Close});
    // Connected before the dialog is shown, so that closing it by other means than the two footer
    // buttons also ends in Close.
    dialog.Closing.Listen(this, &Dialogs::Close);
    dialog.Show(true);
  }
  // Letting go of the owner is what ends the dialog. The publish button comes here just like
  // cancel, so neither does more than close.
  void Close() { modal = nullptr; }
};

// Cards, rows and a field of which one is chosen.
struct Chosen final : Component {
  std::vector<Ref<Box>> cards, rows;
  Ref<QueltButton> field;

  // Goes through the whole list and not just the pressed entry, so the one chosen before loses its
  // mark in the same pass. With chosen = 1 and two entries, the first is cleared and the second
  // marked.
  static void Light(const std::vector<Ref<Box>>& all, size_t chosen) {
    for (size_t i = 0; i < all.size(); ++i) Creator::ShowChosen(all[i]->node(), i == chosen);
  }
  void Pick(const std::string& name) { field->label->SetText(name); }
  void OpenPicker() {
    std::vector<Creator::Picker::Row> people;
    // The name fills the first two places of the row, so what Pick receives can be written on the
    // field as it is.
    for (const char* name : {"Marie Curie", "Jonas", "Inès Le Goff"}) people.push_back({name, name, "", "person"});
    Creator::Picker::Open(*field->node().Get<Box>(),
                          {.groups = {{"gallery.team", people}}, .pick = {this, &Chosen::Pick}});
  }
  void Build() {
    for (std::string_view key : {"gallery.space", "gallery.description"}) {
      // The size before the card is added is the card's own position: 0 for the first, 1 for the
      // second. It is captured by value, while the list is looked up at the press, when it holds
      // both cards.
      const size_t index = cards.size();
      cards.emplace_back(
          Creator::ChoiceCard(node(), "Card", key, index == 0, {this, [this, index] { Light(cards, index); }}));
    }
    for (std::string_view key : {"gallery.welcome", "gallery.practice"}) {
      // Counted apart from the cards, so choosing a row leaves the chosen card alone.
      const size_t index = rows.size();
      Box& row = Creator::ListRow(node(), "Row", 44, {this, [this, index] { Light(rows, index); }});
      Kit::Label(row, key);
      Kit::Spring(row);
      // The menu is given as a function that makes its items, not as a finished list.
      Kit::MoreMenu(row, [] { return std::vector{QueltContextMenu::Item::Keyed("gallery.edit", "edit", {})}; });
      rows.emplace_back(row);
    }
    field = Creator::PickField::Build(node(), "Jonas");
    field->clicked.Listen(this, &Chosen::OpenPicker);
  }
};

}  // namespace

void Panels(Node& sheet) {
  Node& columns = Specimens::Columns(sheet);
  Node& settings = Specimens::Section(Specimens::Column(columns), "panels.settings");
  Kit::SwitchRow(settings, "gallery.subtitles", "gallery.subtitles.about", true, {});
  // Choices count from 0, so 1 starts on "gallery.team". The icons at the end follow the order of
  // the texts.
  Kit::Choice(settings, "Recipients", {"gallery.everyone", "gallery.team", "gallery.oneself"}, 1, {},
              {"groups", "group", "person"});
  Kit::ChoiceGrid(settings, "Steps", {"gallery.cardsView", "gallery.listView", "gallery.mapView", "gallery.quiz"}, 2, 2,
                  {});
  // The slider runs from 0 to 1 and QueltNumbers::Percent words its value, so 0.65 stands for 65
  // percent.
  Kit::SliderRow(settings, "gallery.volume", 0, 1, 0.65f, QueltNumbers::Percent, {});
  Kit::Dropdown(Kit::LabelledRow(settings, "gallery.sorted"),
                {QueltLoc::Get("gallery.sorted.new"), QueltLoc::Get("gallery.sorted.name")}, 0, {});
  // The chosen colour is the third of the list but written in small letters, so it is found only
  // by a comparison that overlooks case.
  Kit::Swatches(Kit::LabelledRow(settings, "gallery.colour"), {"none", "#22D3EE", "#34D399", "#FBBF24", "#EC4899"},
                "#34d399", {});

  Node& right = Specimens::Column(columns);
  Node& words = Specimens::Section(right, "panels.words");
  Kit::SearchBox(words, {});
  Kit::Area(words, "gallery.description.hint", "", {});
  Box& more = Kit::Foldout(words, "gallery", "gallery.panels.more");
  Kit::Hint(more, "gallery.tags.about");
  Kit::Button(more, "gallery.openMenu", ButtonVariant::Secondary, "add", {}, ControlSize::Small);

  Node& badges = Specimens::Section(right, "panels.badges");
  Box& people = Kit::Row(badges, "People", 10, 44);
  for (const char* name : {"Marie Curie", "Jonas", "Inès Le Goff"}) Kit::Initials(people, name, 40);
  Kit::Spring(people);
  // These are plain colour values taken while the page is built; another theme reaches the pills
  // only when the page is built again.
  Color accent = Kit::C(ColorRole::Accent), warning = Kit::C(ColorRole::Warning);
  // The ground is the colour of the words at an opacity of 0.18, which keeps the two matched in
  // any theme.
  Kit::Pill(people, QueltLoc::Get("gallery.quiz"), Kit::Alpha(accent, 0.18f), accent);
  Kit::Pill(people, QueltLoc::Get("gallery.practice"), Kit::Alpha(warning, 0.18f), warning);
  Box& figures = Kit::Row(badges, "Figures", 10);
  Kit::StatTile(figures, "24", "gallery.panels.people");
  Kit::StatTile(figures, "86 %", "gallery.panels.right");
  Kit::StatTile(figures, "12", "gallery.panels.minutes");

  Node& below = Specimens::Columns(sheet);
  // Chosen builds into its own node, so it has to be added to the section itself, and nothing
  // appears until Build is called.
  Specimens::Section(Specimens::Column(below), "panels.choose").Add<Chosen>().Build();
  Kit::EmptyState(Specimens::Section(Specimens::Column(below), "panels.empty"), "flag", "gallery.panels.none",
                  "gallery.panels.none.about", 240);
  Node& dialogs = Specimens::Section(Specimens::Column(below), "panels.dialogs");
  Specimens::Caption(dialogs, "panels.dialogs.about");
  // Dialogs is added to the section, not made as a local object, because the button calls it long
  // after this function has ended.
  Specimens::Try(dialogs, "panels.open", {&dialogs.Add<Dialogs>(), &Dialogs::Open}, ButtonVariant::Primary);
}

}  // namespace Quelt::UI::Pages
