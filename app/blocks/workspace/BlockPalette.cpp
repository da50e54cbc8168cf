#include "app/blocks/workspace/BlockPalette.h"

#include "app/blocks/language/BlockCatalog.h"
#include "app/blocks/language/BlockCommandRegistry.h"
#include "app/blocks/language/BlockCompiler.h"
#include "app/blocks/language/BlockText.h"
#include "app/blocks/language/VariablesManager.h"
#include "app/blocks/workspace/EditorParts.h"
#include "app/blocks/workspace/canvas/Workspace.h"
#include "app/blocks/workspace/look/CobbleTheme.h"
#include "app/interface/kit/QueltIconSprites.h"
#include "app/interface/kit/QueltSprites.h"
#include "app/interface/notices/QueltTooltip.h"
#include "app/interface/widgets/QueltScroll.h"
#include "app/making/panels/CreatorUI.h"
#include "base/Text.h"

using namespace Quelt::UI;
using Quelt::Creator::CreatorUI;
using Factory = QueltUIFactory;
using T = CobbleTheme;

namespace {

constexpr float Margin = 15, HeadingHeight = 44, BlockGap = 20, WrapAt = 251;

bool Runs(const BlockDefinition& block) {
  return BlockCommandRegistry::IsRegistered(block.CommandKind()) || BlockCompiler::IsOperator(block.CommandKind());
}

}  // namespace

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
  palette.search_ = EditorParts::Search(node, "SearchInput", "flow.searchBlocks");
  EditorParts::BoxOf(*palette.search_)
      .SetAnchors({0, 1}, {1, 1})
      .SetPivot({0.5f, 1})
      .SetOffsetMin({Margin, -Margin - EditorParts::SearchHeight})
      .SetOffsetMax({-Margin, -Margin});
  palette.search_->changed.Listen(&palette, &BlockPalette::Search);
  constexpr float Line = Margin + EditorParts::SearchHeight + 15;
  Factory::Divider(node, "TopBorder")
      .box()
      .SetAnchors({0, 1}, {1, 1})
      .SetPivot({0.5f, 1})
      .SetSizeDelta({0, 1.25f})
      .SetAnchoredPosition({0, -Line});
  palette.list_ = Factory::ScrollView(node, "Blocks");
  palette.list_->node().Need<Box>().Fill(0, 0, 2, Line + 2);
  Factory::Column(palette.list_->content()->node(), 0, {0, 0, 15, 45});
  QueltScrollCanvas::Isolate(palette.list_.Get());
  QueltSmoothWheel::On(palette.list_.Get());
  Gradient& fade = node.AddChild("Fade").Add<Gradient>();
  fade.pointerTarget = false;
  fade.SetFrom(T::P().surface);
  fade.SetColor(T::P().surface.WithAlpha(0));
  fade.box().SetAnchors({0, 0}, {1, 0}).SetPivot({0.5f, 0}).SetOffsetMin({0, 0}).SetOffsetMax({-14, 44});
  palette.nothing_ = CreatorUI::Hint(node, "flow.noBlocks").node();
  palette.nothing_->Need<Box>()
      .SetAnchors({0, 1}, {1, 1})
      .SetPivot({0.5f, 1})
      .SetOffsetMin({Margin, -Line - 60})
      .SetOffsetMax({-Margin, -Line - 20});
  VariablesManager::GlobalVariablesChanged->Listen(&palette, [&palette](VariablesManager*) { palette.Refresh(); });
  SceneVariablesManager::AnyUpdated->Listen(&palette, [&palette](SceneVariablesManager*) { palette.Refresh(); });
  QueltLoc::Changed().Listen(&palette, &BlockPalette::HearVariables);
  palette.Fill();
  return palette;
}

void BlockPalette::AddButton(std::string category, std::string labelKey, Action<> press) {
  buttons->push_back({std::move(category), std::move(labelKey), std::move(press)});
}

void BlockPalette::Refresh() { Wake(); }

void BlockPalette::OnLateFrame() {
  Rest();
  Fill();
}

std::vector<const BlockDefinition*> BlockPalette::BlocksOf(const BlockCategoryDefinition& category) const {
  std::vector<const BlockDefinition*> all;
  for (const Own<BlockDefinition>& block : BlockCatalog::Definitions()) {
    if (block->isActive && block->category == &category && Runs(*block) && Finds(*block)) all.push_back(block.Get());
  }
  std::ranges::stable_sort(all, {}, [](const BlockDefinition* block) {
    return std::pair(block->subcategory ? block->subcategory->order : -1, block->sortOrder);
  });
  return all;
}

bool BlockPalette::Finds(const BlockDefinition& block) const {
  if (typed_.empty()) return true;
  std::string all = BlockText::Title(&block) + " " + block.blockId + " " + block.displayTemplate;
  if (block.category) all += " " + BlockText::Category(block.category->categoryName);
  for (const ParameterDefinition& parameter : block.parameters) {
    for (const std::string& option : parameter.staticOptions) all += " " + BlockText::Option(option, block.blockId);
  }
  all = Text::Replace(Text::Folded(all), "_", " ");
  for (const std::string& word : Text::Split(typed_, " ")) {
    if (all.find(word) == std::string::npos) return false;
  }
  return true;
}

void BlockPalette::Search(const std::string& typed) {
  std::string wanted = Text::Trim(Text::Folded(typed));
  if (wanted == typed_) return;
  typed_ = std::move(wanted);
  Fill();
  list_->SetPosition({0, 1});
}

void BlockPalette::Fill() {
  std::vector<std::string> open;
  for (const Section& section : sections_) {
    if (section.open) open.push_back(section.category->categoryName);
    if (section.heading) DestroyNow(*section.heading);
    if (section.body) DestroyNow(*section.body);
  }
  sections_.clear();
  std::vector<Own<BlockCategoryDefinition>> categories = BlockCatalog::Categories();
  std::ranges::stable_sort(categories, {}, [](const auto& category) { return category->order; });
  for (const Own<BlockCategoryDefinition>& category : categories) {
    if (BlocksOf(*category).empty()) continue;
    sections_.push_back({.category = category, .open = std::ranges::find(open, category->categoryName) != open.end()});
  }
  for (Section& section : sections_) {
    AddHeading(section);
    if (section.open || !typed_.empty()) AddBody(section);
  }
  nothing_->SetActive(sections_.empty());
}

void BlockPalette::AddHeading(Section& section) {
  const BlockCategoryDefinition& category = *section.category;
  Box& heading = Factory::Rect(list_->content()->node(), "Category (" + category.categoryName + ")");
  section.heading = heading.node();
  Factory::Size(heading.node(), -1, HeadingHeight, 1);
  Image& area = heading.node().Add<Image>([](Image& image) { image.SetColor({0, 0, 0, 0}); });
  auto put = [&](Image& image, float x) {
    image.box().SetAnchors({0, 0.5f}).SetPivot({0, 0.5f}).SetAnchoredPosition({x, 0});
    image.pointerTarget = false;
    image.node().Need<LayoutSize>().SetIgnored(true);
  };
  bool open = section.open || !typed_.empty();
  put(QueltIconSprites::Make(heading.node(), "CollapseArrow", open ? "expand_more" : "chevron_right", 20,
                             T::P().textSecondary),
      11);
  Image& chip = heading.node().AddChild("CategoryDot").Add<Image>();
  chip.SetSprite(QueltSprites::Rounded(8)).SetMode(Image::Mode::Sliced).SetColor(category.color);
  chip.box().SetSize({28, 28});
  put(chip, 37);
  put(QueltIconSprites::Make(chip.node(), "Icon", category.icon, 18, {1, 1, 1}), 5);
  Label& name = heading.node().AddChild("Name").Add<Label>();
  name.SetText(BlockText::Category(category.categoryName)).SetSize(T::FontCategory).SetBold(true).SetWrap(false);
  name.SetAlign(AlignX::Left, AlignY::Middle).SetOverflow(Overflow::Ellipsis).SetColor(T::TextPrimary());
  name.pointerTarget = false;
  name.box().Fill(76, 0, 20, 0);
  ::Button& button = heading.node().Add<::Button>([&](::Button& made) {
    made.target = area;
    made.tinted = false;
  });
  button.clicked.Listen(Action<>(this, [this, key = section.category] { Toggle(*key); }));
}

void BlockPalette::Toggle(const BlockCategoryDefinition& category) {
  if (!typed_.empty()) return;
  for (Section& section : sections_) {
    if (section.category != &category) continue;
    section.open = !section.open;
    if (section.body) DestroyNow(*section.body);
    if (section.open) AddBody(section);
    QueltIconSprites::Set(section.heading->Child("CollapseArrow")->Get<Image>(),
                          section.open ? "expand_more" : "chevron_right");
  }
}

void BlockPalette::AddBody(Section& section) {
  Box& body = Factory::Rect(list_->content()->node(), "Blocks (" + section.category->categoryName + ")");
  section.body = body.node();
  body.node().SetIndex(section.heading->index() + 1);
  float top = 10;
  if (typed_.empty()) {
    for (const Button& button : *buttons) {
      if (button.category == section.category->categoryName)
        top += AddPill(body.node(), button, section.category->color, top);
    }
  }
  auto add = [&](const Own<BlockView>& block) {
    BlockStack& stack = BlockStack::Make(body.node(), {}, false);
    stack.node().name = block->definition->blockId;
    stack.wrap = WrapAt;
    stack.blocks.push_back(block);
    stack.Arrange();
    stack.box().SetAnchoredPosition({Margin, -top});
    stack.node().Add<PaletteHands>([&](PaletteHands& hands) { hands.list = list_; });
    std::string about = BlockText::Description(block->definition.Get());
    if (!about.empty()) stack.node().Add<QueltTooltipTarget>([&](QueltTooltipTarget& tip) { tip.text = about; });
    top += stack.box().height() +
           (block->says() == BlockView::Says::Nothing && block->TakesBelow() ? T::NotchDepth : 0) + BlockGap;
  };
  for (const BlockDefinition* block : BlocksOf(*section.category)) add(Make<BlockView>(*block));
  if (section.category->categoryName == "Variables") {
    for (const VariableTable* table : std::initializer_list<const VariableTable*>{&VariablesManager::Instance(),
                                                                                  &SceneVariablesManager::Instance()}) {
      for (const Own<Variable>& variable : table->GetAllVariables()) add(BlockView::OfVariable(*variable));
    }
  }
  Factory::Size(body.node(), -1, top, 1);
}

float BlockPalette::AddPill(Node& body, const Button& button, const Color& color, float top) {
  constexpr float Height = 39.6f;
  Image& pill = body.AddChild("Action (" + button.labelKey + ")").Add<Image>();
  pill.SetSprite(QueltSprites::Rounded(20)).SetMode(Image::Mode::Sliced).SetColor(color);
  Image& plus = QueltIconSprites::Make(pill.node(), "ActionIcon", "add", 18.75f, {1, 1, 1});
  plus.box().SetAnchors({0, 0.5f}).SetPivot({0, 0.5f}).SetAnchoredPosition({12, 0});
  Label& label = pill.node().AddChild("Label").Add<Label>();
  label.SetText(QueltLoc::Get(button.labelKey))
      .SetSize(15.1f)
      .SetBold(true)
      .SetWrap(false)
      .SetAlign(AlignX::Left, AlignY::Middle);
  label.pointerTarget = false;
  label.box().Fill(37.75f, 0, 10, 0);
  float width = std::clamp(label.Preferred().x + 51.75f, 187.0f, 282.0f);
  pill.box().SetAnchors({0, 1}).SetPivot({0, 1}).SetAnchoredPosition({Margin, -top}).SetSize({width, Height});
  pill.node().Add<::Button>([&](::Button& made) { made.target = pill; }).clicked.Listen(button.press);
  return Height + BlockGap;
}

// ---- dragging

void PaletteHands::OnDragBegin(PointerEvent& event) {
  Vector2 way = event.position - event.pressPosition;
  scrolls_ =
      event.button != PointerEvent::Left || (event.kind == PointerEvent::Touch && std::abs(way.y) > std::abs(way.x));
  if (scrolls_) {
    if (list) Events::Send<DragBeginHandler>(&list->node(), &DragBeginHandler::OnDragBegin, event);
    return;
  }
  if (!Workspace::Instance) return;
  const BlockStack& stack = node().Need<BlockStack>();
  const BlockView& shown = *stack.blocks.front();
  Variable* variable = shown.VariableKey.empty() ? nullptr : VariableLabel::Resolve(shown.VariableKey, nullptr);
  Own<BlockView> block = variable ? BlockView::OfVariable(*variable) : Make<BlockView>(*shown.definition);
  Workspace::Instance->LiftNew(block, node().position(), event);
}

void PaletteHands::OnDrag(PointerEvent& event) {
  if (scrolls_ && list) Events::Send<DragHandler>(&list->node(), &DragHandler::OnDrag, event);
  if (!scrolls_ && Workspace::Instance) Workspace::Instance->Follow(event);
}

void PaletteHands::OnDragEnd(PointerEvent& event) {
  if (scrolls_ && list) Events::Send<DragEndHandler>(&list->node(), &DragEndHandler::OnDragEnd, event);
  if (!scrolls_ && Workspace::Instance) Workspace::Instance->Drop(event);
}
