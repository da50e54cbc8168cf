#pragma once
#include "app/interface/kit/QueltLoc.h"
#include "app/interface/kit/QueltUIFactory.h"
#include "app/interface/panels/CreatorModal.h"
#include "app/interface/widgets/QueltButton.h"
#include "app/interface/widgets/QueltContextMenu.h"

namespace Quelt::Creator {

using UI::ButtonVariant;
using UI::ColorRole;
using UI::ControlSize;
using UI::QueltButton;
using UI::QueltContextMenu;
using UI::QueltLoc;
using UI::TextRole;

// What the creator's panels are made of: canvases, dialogs, rows and texts here, controls in CreatorControls.cpp. Each
// piece has a fixed name under its parent, so that others find it. Keys name texts, names of icons their pictures;
// empty ones leave them out.
class CreatorUI {
 public:
  static constexpr int ModalOrder = 29000, PanelOrder = 2500;
  using Modal = CreatorModal;

  // ---- canvases and panels
  static Color C(ColorRole role, Color fallback = {1, 1, 1, 1});
  static Color Alpha(Color colour, float alpha) { return colour.WithAlpha(alpha); }
  static ::Canvas& Canvas(std::string name, int order = PanelOrder, bool keep = true);
  static void LetGoOfKeyboard(const Node& canvas);  // when it lies in there
  static void Arrive(const Node* canvas);           // lets the card of a panel come in
  static Box* FindCard(const Node& under);
  static void Clear(Node& container);
  // Clears a page and has it built anew: `CreatorUI::Refill(*page_, {this, &Panel::Fill})`. While somebody types there,
  // holds something or has a list open, it waits. How far its lists are scrolled stays, and what the keys are for.
  static void Refill(Node& page, const Action<>& build);
  static bool InUse(const Node& page);
  // Hidden at first. With a height its body scrolls, without one the card is as high as what it holds.
  static Own<Modal> MakeModal(std::string name, std::string_view titleKey, float width, float height = 0,
                              bool dismissOnScrim = true, int order = ModalOrder);
  // The same without a card: all of the screen, to be filled in.
  static Own<Modal> MakeWindow(std::string name, int order = ModalOrder);

  // ---- layout
  static Box& Column(Node& parent, std::string name, float spacing, const Padding& pad = {});
  static Box& Row(Node& parent, std::string name, float spacing, float height = -1, Align align = Align::MiddleLeft);
  static Box& Grid(Node& parent, std::string name, Vector2 cell, float spacing);
  static LayoutSize& Loose(Node& element);  // the layout above passes it over
  static void Spring(Node& parent);         // pushes what follows to the far end of its row
  struct List {
    ScrollView& view;
    Box& content;
  };
  static List Scroll(Node& parent, std::string name);
  static Box& Card(Node& parent, std::string name, ColorRole fill = ColorRole::SurfaceSunken, float radius = 14,
                   float pad = 14, float spacing = 8);
  static void Edge(Node& card, Color colour, int thickness = 2);
  static void PlainEdge(Node& card);

  // ---- texts
  static ::Label& Label(Node& parent, std::string_view key, TextRole role = TextRole::Body,
                        ColorRole colour = ColorRole::TextPrimary, const QueltLoc::Arguments& arguments = {});
  static ::Label& Words(Node& parent, std::string_view words, TextRole role = TextRole::Body,
                        ColorRole colour = ColorRole::TextPrimary);
  static void Tone(::Label& text, ColorRole colour);
  static ::Label& Overline(Node& parent, std::string_view key);
  static ::Label& Hint(Node& parent, std::string_view key, const QueltLoc::Arguments& arguments = {});
  static Image& Icon(Node& parent, std::string_view icon, float size, ColorRole colour = ColorRole::TextSecondary);

  // ---- buttons
  static QueltButton& Button(Node& parent, std::string_view key, ButtonVariant variant, std::string_view icon,
                             const Action<>& onClick, ControlSize size = ControlSize::Medium,
                             std::string_view tipKey = {});
  static QueltButton& IconButton(Node& parent, std::string name, std::string_view icon, std::string_view tipKey,
                                 const Action<>& onClick, ControlSize size = ControlSize::Medium,
                                 ButtonVariant variant = ButtonVariant::Icon);
  // Deletes a whole work, which no undo brings back: its words are red. What deletes a part of one looks like the
  // buttons beside it.
  static QueltButton& DeleteButton(Node& parent, std::string_view key, const Action<>& onClick,
                                   ControlSize size = ControlSize::Medium);
  using MenuItems = std::function<std::vector<QueltContextMenu::Item>()>;
  static QueltButton& MoreMenu(Node& parent, MenuItems items, std::string_view tipKey = "list.more.tip",
                               ControlSize size = ControlSize::Small);

  // ---- controls. None calls back while it is built.
  static constexpr std::array<std::string_view, 9> Palette{"#22D3EE", "#3F6FD8", "#C2475F", "#34D399", "#FBBF24",
                                                           "#A78BFA", "#F97316", "#EC4899", "#94A3B8"};
  static inline PerRun<bool> QuietHints{false};  // hints of switches become tooltips, but for phones

  static Toggle& SwitchRow(Node& parent, std::string_view labelKey, std::string_view hintKey, bool on,
                           const Action<bool>& changed, std::string_view tipKey = {});
  using Keys = std::vector<std::string_view>;
  static std::vector<QueltButton*> Choice(Node& parent, std::string name, const Keys& keys, int chosen,
                                          const Action<int>& changed, const Keys& icons = {}, const Keys& tipKeys = {});
  // The same for the pages of a panel or window.
  static std::vector<QueltButton*> Tabs(Node& parent, std::string name, const Keys& keys, int chosen,
                                        const Action<int>& changed, const Keys& icons = {});
  static std::vector<QueltButton*> ChoiceGrid(Node& parent, std::string name, const Keys& keys, int chosen, int columns,
                                              const Action<int>& changed, const Keys& tipKeys = {});
  static Box& LabelledRow(Node& parent, std::string_view labelKey, float labelWidth = 170,
                          std::string_view tipKey = {});
  using Say = std::function<std::string(float)>;
  static Slider& SliderRow(Node& parent, std::string_view labelKey, float from, float to, float value, Say say,
                           const Action<float>& changed, float labelWidth = 110, std::string_view tipKey = {});
  static void SayValue(Slider& bar);  // after it was set quietly
  static DropDown& Dropdown(Node& parent, const std::vector<std::string>& choices, int chosen,
                            const Action<int>& changed, float width = -1);

  // `committed` hears of a text that was altered, once the typing ends.
  static TextField& Field(Node& parent, std::string_view placeholderKey, std::string_view value,
                          const Action<const std::string&>& committed, float width = -1, bool numbers = false,
                          float height = 38);
  static TextField& Area(Node& parent, std::string_view placeholderKey, std::string_view value,
                         const Action<const std::string&>& committed, float height = 96);
  static void Multiline(TextField& field);
  static TextField& SearchBox(Node& parent, const Action<const std::string&>& changed, float width = -1);
  static Node& FieldBoxOf(TextField& box);  // with its label and its line for errors
  static Node& SearchRow(TextField& box);
  // Whether one needs to search or filter a list: a few things one sees at a glance.
  static bool IsLong(size_t things) { return things > 6; }
  static void OfferSearch(TextField& box, size_t things);  // where the list is long, or something is typed there
  static bool Finds(std::string_view words, std::string_view typed);

  static Box& Foldout(Node& parent, std::string_view key, std::string_view titleKey, float spacing = 12);
  static Image& Dot(Node& parent, Color colour, float size, bool round = true);
  static Box& Initials(Node& parent, std::string_view name, float size);
  static Box& Pill(Node& parent, std::string_view words, Color fill, Color text, TextRole role = TextRole::Caption);
  static Box& Swatches(Node& parent, const std::vector<std::string>& colours, std::string_view chosen,
                       const Action<const std::string&>& picked, float size = 30);
  static Box& EmptyState(Node& parent, std::string_view icon, std::string_view titleKey, std::string_view lineKey,
                         float height = 360);
  static Box& StatTile(Node& row, std::string_view value, std::string_view captionKey, std::string_view small = {});
};

}  // namespace Quelt::Creator
