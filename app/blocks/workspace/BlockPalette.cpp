/*
 * Shows the blocks one can use, with variables and extra buttons, and turns a drag on one of them
 * into a new block for the page. Build lays out the panel and ends in the first Fill, which makes
 * sections_ anew from the catalog, the two variable tables and the registered buttons, filtered by
 * typed_. Refresh and Reveal merely wake the component, and OnLateFrame then fills; Search and Fit
 * fill at once. Opening or closing a category rebuilds its body alone, and ShowRail then brings
 * rail, headings and width into line with what is open. PaletteHands sits on the block stacks and
 * sends a drag either to the scroll view or to the workspace.
 */
#include "app/blocks/workspace/BlockPalette.h"

#include "app/blocks/language/BlockCatalog.h"
#include "app/blocks/language/BlockCommandRegistry.h"
#include "app/blocks/language/BlockCompiler.h"
#include "app/blocks/language/BlockText.h"
#include "app/blocks/language/values/VariablesManager.h"
#include "app/blocks/workspace/EditorParts.h"
#include "app/blocks/workspace/HoldBanner.h"
#include "app/blocks/workspace/canvas/BlockDrag.h"
#include "app/blocks/workspace/canvas/PageHold.h"
#include "app/blocks/workspace/canvas/Workspace.h"
#include "app/blocks/workspace/look/CobbleTheme.h"
#include "app/interface/kit/QueltIconSprites.h"
#include "app/interface/kit/QueltSprites.h"
#include "app/interface/notices/QueltTooltip.h"
#include "app/interface/panels/CreatorUI.h"
#include "app/interface/screen/DeviceManager.h"
#include "app/interface/widgets/lists/QueltScroll.h"
#include "base/Text.h"

using namespace Quelt::UI;
using Quelt::Creator::CreatorUI;
using Factory = QueltUIFactory;
using T = CobbleTheme;

namespace {

// WrapAt is measured as seen in the palette, after scaling; AddBody converts it for the stack.
constexpr float Margin = 15, BlockGap = 20, WrapAt = 251, SignsWidth = 44, NamesWidth = 162;

// A block whose command is neither registered nor an operator of the compiler is kept out of the
// list, even if the catalog has it as active.
bool Runs(const BlockDefinition& block) {
  return BlockCommandRegistry::IsRegistered(block.CommandKind()) || BlockCompiler::IsOperator(block.CommandKind());
}

// A phone has no room for the rail.
float RailWidth(float editor) {
  // An editor 1499 wide gets the rail of 44 with signs alone; from 1500 on it is 162, with names.
  constexpr float ForNames = 1500;
  return DeviceManager::IsMobile() ? 0 : editor < ForNames ? SignsWidth : NamesWidth;
}

// Case does not matter here, but it does in ButtonsOf, which compares the category's name exactly.
bool HasVariables(const BlockCategoryDefinition& category) {
  return Text::EqualIgnoringCase(category.categoryName, "Variables");
}

// Neither the chip nor its icon takes the pointer, so a press on them goes to the heading or the
// rail's button beneath. The caller places the chip.
Image& Chip(Node& parent, const BlockCategoryDefinition& category) {
  Image& chip = parent.AddChild("CategoryDot").Add<Image>();
  chip.SetSprite(QueltSprites::Rounded(8)).SetMode(Image::Mode::Sliced).SetColor(category.color);
  chip.box().SetSize({28, 28});
  chip.pointerTarget = false;
  Image& icon = QueltIconSprites::Make(chip.node(), "Icon", category.icon, 18, {1, 1, 1});
  icon.box().SetAnchors({0.5f, 0.5f}).SetPivot({0.5f, 0.5f}).SetAnchoredPosition({0, 0});
  icon.pointerTarget = false;
  return chip;
}

}  // namespace

// With something typed, the last width that ShowRail stored is kept. Otherwise the rail adds its
// width as soon as one category is open; on a phone that adds 0.
float BlockPalette::Width() const {
  if (!typed_.empty() && width_ > 0) return width_;  // the page beside it would jump with what one finds
  return T::PaletteWidth + (std::ranges::any_of(sections_, &Section::open) ? railWidth_ : 0);
}

// The exchange hands back the old rail width, so the list is rebuilt only when the width really
// changes: from 1400 to 1600 it goes from 44 to 162 and fills, from 1600 to 1800 it does nothing.
void BlockPalette::Fit(float editor) {
  if (std::exchange(railWidth_, RailWidth(editor)) != RailWidth(editor)) Fill();
}

// Things are stacked from the top down, with `line` as the distance used up so far. What Fill
// touches (list_, rail_, nothing_) must exist before the call of Fit at the end.
BlockPalette& BlockPalette::Build(Node& editor) {
  Image& panel = Factory::Panel(editor, "SideMenu", ColorRole::Surface, 0);
  Node& node = panel.node();
  node.Add<Canvas>();
  node.Add<PointerTester>();
  Factory::Divider(node, "Border", true)
      .box()
      .SetAnchors({1, 0}, {1, 1})
      .SetPivot({1, 0.5f})
      .SetSizeDelta({1.25f, 0})
      .SetAnchoredPosition({0, 0});
  BlockPalette& palette = node.Add<BlockPalette>();
  Instance = palette;
  palette.search_ = EditorParts::Search(node, "SearchInput", "flow.searchBlocks");
  EditorParts::BoxOf(*palette.search_)
      .SetAnchors({0, 1}, {1, 1})
      .SetPivot({0.5f, 1})
      .SetOffsetMin({Margin, -Margin - EditorParts::SearchHeight})
      .SetOffsetMax({-Margin, -Margin});
  palette.search_->changed.Listen(&palette, &BlockPalette::Search);
  float line = Margin + EditorParts::SearchHeight + 15;
  // The lead is read here and nowhere later, so it has to be set before the palette is built.
  // Without an action there is no button, and the list moves up by its height and gap.
  if (lead->press) {
    QueltButton& first = CreatorUI::Button(node, lead->labelKey, ButtonVariant::Secondary, lead->icon, lead->press,
                                           ControlSize::Small, lead->tipKey);
    first.node().name = lead->labelKey;
    Factory::FillWidth(first);
    const float height = std::max(36.0f, EditorParts::PressHeight());
    first.node()
        .Need<Box>()
        .SetAnchors({0, 1}, {1, 1})
        .SetPivot({0.5f, 1})
        .SetOffsetMin({Margin, -line - height})
        .SetOffsetMax({-Margin, -line});
    line += height + 15;
  }
  Factory::Divider(node, "TopBorder")
      .box()
      .SetAnchors({0, 1}, {1, 1})
      .SetPivot({0.5f, 1})
      .SetSizeDelta({0, 1.25f})
      .SetAnchoredPosition({0, -line});
  palette.list_ = Factory::ScrollView(node, "Blocks");
  // The list and the rail both begin 2 below the divider, so both depend on the final value of
  // `line`.
  palette.list_->node().Need<Box>().Fill(0, 0, 2, line + 2);
  Box& rail = Factory::Rect(node, "Rail");
  rail.SetAnchors({0, 0}, {0, 1}).SetPivot({0, 0.5f}).SetOffsetMin({0, 0}).SetOffsetMax({0, -line - 2});
  Factory::Column(rail, 3, {0, 0, 12, 0});
  palette.rail_ = rail.node();
  Factory::Column(palette.list_->content()->node(), 0, {0, 0, 15, 45});
  QueltScrollCanvas::Isolate(palette.list_.Get());
  QueltSmoothWheel::On(palette.list_.Get());
  Gradient& fade = node.AddChild("Fade").Add<Gradient>();
  // The fade lies over the lowest blocks; if it took the pointer, they could not be seized there.
  fade.pointerTarget = false;
  fade.SetFrom(T::P().surface);
  fade.SetColor(T::P().surface.WithAlpha(0));
  fade.box().SetAnchors({0, 0}, {1, 0}).SetPivot({0.5f, 0}).SetOffsetMin({0, 0}).SetOffsetMax({-14, 44});
  palette.nothing_ = CreatorUI::Hint(node, "flow.noBlocks").node();
  palette.nothing_->Need<Box>()
      .SetAnchors({0, 1}, {1, 1})
      .SetPivot({0.5f, 1})
      .SetOffsetMin({Margin, -line - 60})
      .SetOffsetMax({-Margin, -line - 20});
  // All four of these events end in Refresh, so a burst of changes within a frame leads to one
  // Fill and not to many.
  VariablesManager::GlobalVariablesChanged->Listen(&palette, [&palette](VariablesManager*) { palette.Refresh(); });
  SceneVariablesManager::AnyUpdated->Listen(&palette, [&palette](SceneVariablesManager*) { palette.Refresh(); });
  QueltLoc::Changed().Listen(&palette, &BlockPalette::Refresh);
  BlockCatalog::Changed->Listen(&palette, &BlockPalette::Refresh);
  // railWidth_ starts at -1, which no result of RailWidth equals, not even the 0 of a phone. So
  // this call is sure to do the first Fill. The real width of the editor comes with a later Fit.
  palette.Fit(0);
  return palette;
}

// Nothing is redrawn here: a button added after Build shows up with the next Fill. The category
// must be spelled exactly as in its definition.
void BlockPalette::AddButton(std::string category, std::string labelKey, Action<> press) {
  buttons->push_back({std::move(category), std::move(labelKey), std::move(press)});
}

// The makers add their entries in the order in which they were registered. If none has anything
// for this block, no empty menu opens.
void BlockPalette::OpenMenu(BlockView& block, Vector2 pixel) {
  if (!Workspace::MayEdit()) return;
  BlockMenu::Items items;
  for (const BlockMenu::Maker& maker : *makers) maker(&block, items);
  if (!items.empty()) QueltContextMenu::Open(pixel, items);
}

void BlockPalette::Refresh() { Wake(); }

// The key is taken from a block made for the variable, because AddBody compares it with the keys
// of such blocks. While wanted_ is set, Fill opens the variables' category, even if it was closed.
void BlockPalette::Reveal(const Variable& variable) {
  wanted_ = BlockView::OfVariable(variable)->VariableKey;
  Refresh();
}

// Rest comes first, so that a Refresh during the Fill is not cancelled and gets its own turn.
void BlockPalette::OnLateFrame() {
  Rest();
  Fill();
  // wanted_ has to last through Fill, which opens the category and sets found_ by it. It is
  // emptied here whether or not the variable was found, so a later Refresh does not scroll the
  // list again.
  if (std::exchange(wanted_, "").empty() || !found_) return;
  // The boxes were made a moment ago; without this their places would not be known to the
  // scrolling below.
  Layout::Update();
  list_->Show(*found_, 60);  // above where the list fades out
}

// Sorted by distance from the search, then by the subcategory's order, then by the block's own. A
// block without a subcategory counts as -1 there: (0, -1, 7) comes before (0, 0, 2). Ties keep the
// catalog's order. Categories are compared by address, so the argument must be the very object
// that the blocks point to.
std::vector<const BlockDefinition*> BlockPalette::BlocksOf(const BlockCategoryDefinition& category) const {
  using Place = std::tuple<int, int, int>;
  std::vector<std::pair<Place, const BlockDefinition*>> found;
  for (const Own<BlockDefinition>& block : BlockCatalog::Definitions()) {
    if (!block->isActive || block->category != &category || !Runs(*block)) continue;
    if (const std::optional<int> far = Farness(*block))
      found.emplace_back(Place(*far, block->subcategory ? block->subcategory->order : -1, block->sortOrder),
                         block.Get());
  }
  std::ranges::stable_sort(found, {}, &std::pair<Place, const BlockDefinition*>::first);
  std::vector<const BlockDefinition*> all;
  for (const auto& [place, block] : found) all.push_back(block);
  return all;
}

// How far a block is from what was typed: 0 where it begins words of the block itself, then what is within them, then
// what one can choose on it, and last what its help says. None: it has nothing of it.
std::optional<int> BlockPalette::Farness(const BlockDefinition& block) const {
  // With nothing typed all blocks are equally near, and only their set order counts.
  if (typed_.empty()) return 0;
  std::string own = BlockText::Title(&block), more;
  const std::string also = "block." + block.blockId + ".find";  // other words for it
  if (QueltLoc::Has(also)) own += " " + QueltLoc::Get(also);
  if (block.category) more = BlockText::Category(block.category->categoryName);
  // Only options fixed in the definition are searched.
  for (const ParameterDefinition& parameter : block.parameters) {
    for (const std::string& option : parameter.staticOptions) more += " " + BlockText::Option(option, block.blockId);
  }
  // The blank in front lets the first word be found as the beginning of a word too. Folding
  // matches what Search does to typed_; without it on both sides, equal words could miss each
  // other.
  own = " " + Text::Folded(own);
  more = " " + Text::Folded(more);
  const std::string help = " " + Text::Folded(BlockText::Description(&block));
  constexpr int None = 5;
  int farthest = 0;
  // Each typed word must be found somewhere, and the worst of them counts. For a block titled
  // "Move Forward", "mo" gives 0 and "ward" gives 1, so "mo ward" gives 1. One word that is found
  // nowhere rules the block out, however well the others fit. In the help only beginnings of words
  // count, as a long text contains too many short scraps.
  for (const std::string& word : Text::Split(typed_, " ")) {
    const auto has = [](const std::string& words, const std::string& part) {
      return words.find(part) != std::string::npos;
    };
    const std::string begins = " " + word;
    const int far = has(own, begins)    ? 0
                    : has(own, word)    ? 1
                    : has(more, begins) ? 2
                    : has(more, word)   ? 3
                    : has(help, begins) ? 4
                                        : None;
    if (far == None) return std::nullopt;
    farthest = std::max(farthest, far);
  }
  return farthest;
}

// Underscores count as blanks on both sides, so "high score" can find high_score and the other way
// round.
std::vector<const Variable*> BlockPalette::Variables(const VariableTable& table) const {
  std::vector<const Variable*> all;
  for (const Own<Variable>& variable : table.GetAllVariables()) {
    if (CreatorUI::Finds(Text::Replace(variable->Key, "_", " "), Text::Replace(typed_, "_", " ")))
      all.push_back(variable.Get());
  }
  return all;
}

// The search looks at the translated label, not at its key. The pointers lead into `buttons` and
// hold only until the next AddButton, so they are for use at once.
std::vector<const BlockPalette::Button*> BlockPalette::ButtonsOf(const BlockCategoryDefinition& category) const {
  std::vector<const Button*> all;
  for (const Button& button : *buttons) {
    if (button.category == category.categoryName && CreatorUI::Finds(QueltLoc::Get(button.labelKey), typed_))
      all.push_back(&button);
  }
  return all;
}

// The text is folded and trimmed before it is compared, so a blank typed at the end rebuilds
// nothing. Farness relies on typed_ being folded here.
void BlockPalette::Search(const std::string& typed) {
  std::string wanted = Text::Trim(Text::Folded(typed));
  if (wanted == typed_) return;
  typed_ = std::move(wanted);
  Fill();
  list_->SetPosition({0, 1});
}

// Rebuilds everything while keeping what is open. The state of the present sections goes into
// open_ before their nodes are destroyed. A category that a search has filtered out has no
// section, so its entry stays untouched, and it is open again once the search is cleared.
void BlockPalette::Fill() {
  for (Section& section : sections_) {
    open_.erase(section.category->categoryName);
    if (section.open) open_[section.category->categoryName] = std::move(section.parts);
    if (section.heading) DestroyNow(*section.heading);
    if (section.body) DestroyNow(*section.body);
  }
  sections_.clear();
  std::vector<Own<BlockCategoryDefinition>> categories = BlockCatalog::Categories();
  std::ranges::stable_sort(categories, {}, [](const auto& category) { return category->order; });
  // Both tables are asked once, before the loop, as the answer is the same for all categories.
  const bool anyVariables =
      !Variables(VariablesManager::Instance()).empty() || !Variables(SceneVariablesManager::Instance()).empty();
  for (const Own<BlockCategoryDefinition>& category : categories) {
    const std::vector<const BlockDefinition*> blocks = BlocksOf(*category);
    // A category with no blocks still stays if it has a fitting button, or if it is the variables'
    // and one of them fits.
    if (blocks.empty() && ButtonsOf(*category).empty() && !(anyVariables && HasVariables(*category))) continue;
    bool wanted = !wanted_.empty() && HasVariables(*category);
    const auto before = open_.find(category->categoryName);
    sections_.push_back({.category = category, .open = wanted || before != open_.end()});
    if (before != open_.end()) sections_.back().parts = before->second;
    // BlocksOf gives the nearest block first, so that one speaks for the section. A section with
    // only buttons or variables keeps 0 and is sorted among the nearest.
    if (!blocks.empty()) sections_.back().far = Farness(*blocks.front()).value_or(0);
  }
  // Equal distances keep the order of the categories from above, which is the whole order when
  // nothing is typed.
  std::ranges::stable_sort(sections_, {}, &Section::far);
  for (Section& section : sections_) {
    AddHeading(section);
    // A search shows the contents of all sections it found but leaves `open` as it was, so that
    // clearing it brings the old state back.
    if (section.open || !typed_.empty()) AddBody(section);
  }
  nothing_->SetActive(sections_.empty());
  // This must follow the sorting, since the rail's entries are matched to sections_ by position.
  // It ends in ShowRail, which also settles the headings and the width.
  AddRail();
}

void BlockPalette::AddRail() {
  CreatorUI::Clear(*rail_);
  jumps_.clear();
  for (const Section& section : sections_) {
    Image& spot = rail_->AddChild("Jump (" + section.category->categoryName + ")").Add<Image>();
    spot.SetSprite(QueltSprites::Rounded(8)).SetMode(Image::Mode::Sliced);
    jumps_.emplace_back(spot);
    Factory::Size(spot, railWidth_, 32);
    Chip(spot.node(), *section.category).box().SetAnchors({0, 0.5f}).SetAnchoredPosition({SignsWidth / 2 + 2, 0});
    const std::string name = BlockText::Category(section.category->categoryName);
    if (railWidth_ > SignsWidth) {
      Label& words = spot.node().AddChild("Name").Add<Label>();
      words.SetText(name).SetSize(T::FontSmall()).SetWrap(false).SetOverflow(Overflow::Ellipsis);
      words.SetAlign(AlignX::Left, AlignY::Middle);
      words.pointerTarget = false;
      words.box().Fill(SignsWidth, 0, 0, 0);
    } else {
      // On the narrow rail the name has no room and appears as a tooltip.
      spot.node().Add<QueltTooltipTarget>([&](QueltTooltipTarget& tip) { tip.text = name; });
    }
    ::Button& button = spot.node().Add<::Button>([&](::Button& made) {
      made.target = spot;
      made.tinted = false;
    });
    // The button keeps the category and not the Section, because Fill throws the sections away.
    button.clicked.Listen(Action<>(this, [this, key = section.category] { Open(*key); }));
  }
  ShowRail();
}

// Needs one entry in jumps_ for each section, in the same order, as AddRail leaves them. With the
// rail shown, the headings of closed categories vanish from the list, since the rail stands in for
// them; without it all headings return.
void BlockPalette::ShowRail() {
  const bool shown = !DeviceManager::IsMobile() && typed_.empty() && std::ranges::any_of(sections_, &Section::open);
  rail_->SetActive(shown);
  Box& list = list_->node().Need<Box>();
  // The list makes way for the rail, or takes back its place; the upper edge set in Build stays.
  list.SetOffsetMin({shown ? railWidth_ : 0, list.offsetMin().y});
  Box& rail = rail_->Need<Box>();
  rail.SetOffsetMax({railWidth_, rail.offsetMax().y});
  for (size_t i = 0; i < sections_.size(); ++i) {
    jumps_[i]->SetColor(sections_[i].open ? T::P().surfaceRaised : Color{0, 0, 0, 0});
    if (Node* name = jumps_[i]->node().Child("Name"))
      name->Get<Label>()->SetColor(sections_[i].open ? T::P().textPrimary : T::P().textSecondary);
    sections_[i].heading->SetActive(!shown || sections_[i].open);
  }
  // Listeners hear only of a real change. Opening a first category beside a narrow rail adds 44;
  // opening a second adds nothing.
  if (std::exchange(width_, Width()) != Width()) widthChanged();
}

// Toggles just those sections whose state differs, so the wanted one is not rebuilt if it is open
// already. Toggle never resizes sections_, which keeps `wanted` valid through the loop. If the
// category has no section now, the others are closed and nothing is scrolled to.
void BlockPalette::Open(const BlockCategoryDefinition& category) {
  const Section* wanted = nullptr;
  for (Section& section : sections_) {
    const bool is = section.category == &category;
    if (section.open != is) Toggle(*section.category);
    if (is) wanted = &section;
  }
  if (!wanted) return;
  // Bodies and headings have come or gone, so places must be worked out anew before scrolling.
  Layout::Update();
  list_->SetPosition({0, 0});
  list_->Show(wanted->heading->Need<Box>());  // from below, so that it comes to the top
}

// The heading spans the row with a clear image that takes the press for all of it. Its parts are
// set by hand: the arrow from 11 to 31, the chip from 37 to 65, the name from 76.
void BlockPalette::AddHeading(Section& section) {
  const BlockCategoryDefinition& category = *section.category;
  Box& heading = Factory::Rect(list_->content()->node(), "Category (" + category.categoryName + ")");
  section.heading = heading.node();
  Factory::Size(heading.node(), -1, EditorParts::PressHeight(), 1);
  Image& area = heading.node().Add<Image>([](Image& image) { image.SetColor({0, 0, 0, 0}); });
  auto put = [&](Image& image, float x) {
    image.box().SetAnchors({0, 0.5f}).SetPivot({0, 0.5f}).SetAnchoredPosition({x, 0});
    image.pointerTarget = false;
    image.node().Need<LayoutSize>().SetIgnored(true);
  };
  // In a search the arrow points down on every heading, because all bodies are shown then.
  bool open = section.open || !typed_.empty();
  put(QueltIconSprites::Make(heading.node(), "CollapseArrow", open ? "expand_more" : "chevron_right", 20,
                             T::P().textSecondary),
      11);
  put(Chip(heading.node(), category), 37);
  Label& name = heading.node().AddChild("Name").Add<Label>();
  name.SetText(BlockText::Category(category.categoryName)).SetSize(T::FontSmall()).SetWrap(false);
  name.SetAlign(AlignX::Left, AlignY::Middle).SetOverflow(Overflow::Ellipsis).SetColor(T::P().textSecondary);
  name.pointerTarget = false;
  name.box().Fill(76, 0, 20, 0);
  ::Button& button = heading.node().Add<::Button>([&](::Button& made) {
    made.target = area;
    made.tinted = false;
  });
  // The place is held as a Ref and tested after Toggle, in case the heading no longer exists.
  button.clicked.Listen(Action<>(this, [this, key = section.category, place = Ref<Box>(heading)] {
    Toggle(*key);
    Layout::Update();
    if (place) list_->Show(*place);  // others have come or gone
  }));
}

// Does nothing during a search, when everything found is shown anyway. The open subcategories are
// forgotten both ways, so a category that is opened again starts with its parts closed. The
// heading itself stays and gets the other arrow.
void BlockPalette::Toggle(const BlockCategoryDefinition& category) {
  if (!typed_.empty()) return;
  for (Section& section : sections_) {
    if (section.category != &category) continue;
    section.open = !section.open;
    section.parts.clear();
    if (section.body) DestroyNow(*section.body);
    if (section.open) AddBody(section);
    QueltIconSprites::Set(section.heading->Child("CollapseArrow")->Get<Image>(),
                          section.open ? "expand_more" : "chevron_right");
  }
  ShowRail();
}

void BlockPalette::TogglePart(const BlockCategoryDefinition& category, const std::string& name) {
  if (!typed_.empty()) return;
  for (Section& section : sections_) {
    if (section.category != &category) continue;
    // erase gives 0 if the part was not open, and then it is opened instead.
    if (!section.parts.erase(name)) section.parts.insert(name);
    if (section.body) DestroyNow(*section.body);
    AddBody(section);
  }
}

// Places everything by hand: `top` is the distance from the body's upper edge to the next free
// spot, and each thing added moves it on. The section must have its heading already.
void BlockPalette::AddBody(Section& section) {
  Box& body = Factory::Rect(list_->content()->node(), "Blocks (" + section.category->categoryName + ")");
  section.body = body.node();
  // A new child would stand at the end of the list; this puts the body right below its own
  // heading, also when a category in the middle is opened.
  body.node().SetIndex(section.heading->index() + 1);
  float top = 10;
  const auto addButtons = [&] {
    for (const Button* button : ButtonsOf(*section.category))
      top += AddPill(body.node(), *button, section.category->color, top);
  };
  if (typed_.empty()) addButtons();
  auto add = [&](const Own<BlockView>& block) {
    BlockStack& stack = BlockStack::Make(body.node(), {}, false);
    stack.node().name = block->definition->blockId;
    // The stack is scaled down as a whole afterwards, so its own limit must be larger by as much:
    // at a scale of 0.5, 251 would become 502.
    stack.wrap = WrapAt / BlockDrag::ShelfSize();
    stack.blocks.push_back(block);
    stack.Arrange();
    stack.box().SetAnchoredPosition({Margin, -top});
    stack.node().SetLocalScale(One * BlockDrag::ShelfSize());
    // Marks the block that Reveal asked for; OnLateFrame scrolls to it.
    if (!wanted_.empty() && block->VariableKey == wanted_) found_ = stack.box();
    stack.node().Add<PaletteHands>([&](PaletteHands& hands) { hands.list = list_; });
    std::string about = BlockText::Description(block->definition.Get());
    if (!about.empty()) stack.node().Add<QueltTooltipTarget>([&](QueltTooltipTarget& tip) { tip.text = about; });
    // The notch at the lower edge reaches beyond the box, so it is added to the height, or the
    // next block would come too close.
    const float notch = block->says() == BlockView::Says::Nothing && block->TakesBelow() ? T::NotchDepth : 0;
    // Height and notch are scaled, the gap is not: with a height of 50, no notch and a scale of
    // 0.5, `top` grows by 25 + 20 = 45.
    top += (stack.box().height() + notch) * BlockDrag::ShelfSize() + BlockGap;
  };
  const BlockSubcategoryDefinition* part = nullptr;
  for (const BlockDefinition* block : BlocksOf(*section.category)) {
    // A title is added whenever the subcategory changes, also for a closed part, as it is what
    // opens it. This needs the blocks of a part to come in a row, which the sorting in BlocksOf is
    // for. A search mixes parts by nearness, so it has no such titles.
    if (typed_.empty() && block->subcategory &&
        std::exchange(part, block->subcategory.Get()) != block->subcategory.Get())
      top += AddPart(section, *part, top);
    // The order of these tests matters: in a search `part` stays null, and the test of typed_ ends
    // the condition before it is read.
    if (!block->subcategory || !typed_.empty() || section.parts.contains(part->subcategoryName))
      add(BlockView::New(*block));
  }
  // The program's global variables come first without a title, those of the scene below one of
  // their own.
  if (HasVariables(*section.category)) {
    for (const Variable* variable : Variables(VariablesManager::Instance())) add(BlockView::OfVariable(*variable));
    std::vector<const Variable*> shared = Variables(SceneVariablesManager::Instance());
    if (!shared.empty()) top += AddTitle(body.node(), QueltLoc::Get("flow.sceneVariables"), top);
    for (const Variable* variable : shared) add(BlockView::OfVariable(*variable));
  }
  if (!typed_.empty()) addButtons();  // what was found comes first
  // The body has no layout of its own, so the column learns its height from here.
  Factory::Size(body.node(), -1, top, 1);
}

// Gives back how far `top` must move: 30 for the title and half a gap, 40 in all.
float BlockPalette::AddTitle(Node& body, std::string_view words, float top) {
  constexpr float Height = 30;
  Label& title = body.AddChild("Subcategory (" + std::string(words) + ")").Add<Label>();
  title.SetText(words).SetSize(T::FontSmall()).SetBold(true).SetWrap(false).SetOverflow(Overflow::Ellipsis);
  title.SetAlign(AlignX::Left, AlignY::Middle).SetColor(T::P().textSecondary);
  title.pointerTarget = false;
  title.box()
      .SetAnchors({0, 1}, {1, 1})
      .SetPivot({0, 1})
      .SetOffsetMin({Margin, -top - Height})
      .SetOffsetMax({-Margin, -top});
  return Height + BlockGap / 2;
}

// A title that opens and closes what stands below it.
float BlockPalette::AddPart(Section& section, const BlockSubcategoryDefinition& part, float top) {
  const std::string words = BlockText::Category(part.subcategoryName);
  const float height = AddTitle(*section.body, words, top);
  // The title is found by the name that AddTitle gave its node, so the two must build that name
  // alike.
  Box& title = section.body->Child("Subcategory (" + words + ")")->Need<Box>();
  // The words move from 15 to 39, and the arrow, 26 to their left and 20 wide, takes the space
  // from 13 to 33.
  title.SetOffsetMin(title.offsetMin() + Vector2{24, 0});
  const bool open = !typed_.empty() || section.parts.contains(part.subcategoryName);
  Image& arrow = QueltIconSprites::Make(title.node(), "CollapseArrow", open ? "expand_more" : "chevron_right", 20,
                                        T::P().textSecondary);
  arrow.box().SetAnchors({0, 0.5f}).SetPivot({0, 0.5f}).SetAnchoredPosition({-26, 0});
  arrow.pointerTarget = false;
  Image& area = title.node().AddChild("Area").Add<Image>([](Image& image) { image.SetColor({0, 0, 0, 0}); });
  // Reaches 26 to the left, so that a press on the arrow counts as well.
  area.box().Fill(-26, 0, 0, 0);
  ::Button& button = title.node().Add<::Button>([&](::Button& made) {
    made.target = area;
    made.tinted = false;
  });
  button.clicked.Listen(Action<>(
      this, [this, category = section.category, name = part.subcategoryName] { TogglePart(*category, name); }));
  return height;
}

float BlockPalette::AddPill(Node& body, const Button& button, const Color& color, float top) {
  constexpr float Height = 39.6f;
  Image& pill = body.AddChild("Action (" + button.labelKey + ")").Add<Image>();
  pill.SetSprite(QueltSprites::Rounded(20)).SetMode(Image::Mode::Sliced).SetColor(color);
  Image& plus = QueltIconSprites::Make(pill.node(), "ActionIcon", "add", 18.75f, {1, 1, 1});
  plus.box().SetAnchors({0, 0.5f}).SetPivot({0, 0.5f}).SetAnchoredPosition({12, 0});
  Label& label = pill.node().AddChild("Label").Add<Label>();
  label.SetText(QueltLoc::Get(button.labelKey))
      .SetSize(T::FontField)
      .SetBold(true)
      .SetWrap(false)
      .SetAlign(AlignX::Left, AlignY::Middle);
  label.pointerTarget = false;
  label.box().Fill(37.75f, 0, 10, 0);
  // The label's width plus the room for icon and edges, within limits: 100 gives 151.75 and
  // becomes 187, 200 gives 251.75, and 300 gives 351.75 and is cut to 282, where the label ends in
  // its box.
  float width = std::clamp(label.Preferred().x + 51.75f, 187.0f, 282.0f);
  pill.box().SetAnchors({0, 1}).SetPivot({0, 1}).SetAnchoredPosition({Margin, -top}).SetSize({width, Height});
  pill.node().Add<::Button>([&](::Button& made) { made.target = pill; }).clicked.Listen(button.press);
  return Height + BlockGap;
}

// ---- dragging

void PaletteHands::OnPointerClick(PointerEvent& event) {
  // A left click of the mouse does nothing; for a finger the same button is a tap.
  bool taps = event.kind == PointerEvent::Touch && event.button == PointerEvent::Left;
  if (event.button == PointerEvent::Right || taps)
    BlockPalette::OpenMenu(*node().Need<BlockStack>().blocks.front(), event.position);
}

// Decides once for the whole gesture, and scrolls_ keeps the answer until the next one. A finger
// that went (3, -8) scrolls, (8, 3) lifts a block, and equal parts lift too. The left mouse button
// lifts whichever way it moves, the other buttons scroll.
void PaletteHands::OnDragBegin(PointerEvent& event) {
  Vector2 way = event.position - event.pressPosition;
  scrolls_ =
      event.button != PointerEvent::Left || (event.kind == PointerEvent::Touch && std::abs(way.y) > std::abs(way.x));
  if (scrolls_) {
    // The stack receives the drag in place of the list, so the list must be handed the beginning,
    // the moves and the end.
    if (list) Events::Send<DragBeginHandler>(&list->node(), &DragBeginHandler::OnDragBegin, event);
    return;
  }
  if (!Workspace::Instance) return;
  if (PageHolds::Now()) return HoldBanner::Remind();
  const BlockStack& stack = node().Need<BlockStack>();
  const BlockView& shown = *stack.blocks.front();
  // The variable is looked up anew by its key. If it cannot be found, a plain block of the same
  // definition is made. Either way the workspace gets a new block, and the one shown stays in the
  // palette.
  Variable* variable = shown.VariableKey.empty() ? nullptr : VariableLabel::Resolve(shown.VariableKey, nullptr);
  Own<BlockView> block = variable ? BlockView::OfVariable(*variable) : BlockView::New(*shown.definition);
  Workspace::Instance->drag().LiftNew(block, node().position(), event);
}

void PaletteHands::OnDrag(PointerEvent& event) {
  if (scrolls_ && list) Events::Send<DragHandler>(&list->node(), &DragHandler::OnDrag, event);
  if (!scrolls_ && Workspace::Instance) Workspace::Instance->drag().Follow(event);
}

// A cancelled scroll ends like any other, while a lifted block must go back and not be dropped
// where the pointer happens to be.
void PaletteHands::OnDragCancel(PointerEvent& event) {
  if (scrolls_) return OnDragEnd(event);
  if (Workspace::Instance) Workspace::Instance->drag().GoBack(event);
}

void PaletteHands::OnDragEnd(PointerEvent& event) {
  if (scrolls_ && list) Events::Send<DragEndHandler>(&list->node(), &DragEndHandler::OnDragEnd, event);
  if (!scrolls_ && Workspace::Instance) Workspace::Instance->drag().Drop(event);
}
