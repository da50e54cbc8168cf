// Which blocks of a sheet stand on which page, and the parts in which it is read.
#include "app/activity/documents/DocBlocks.h"
#include "app/activity/items/QueltItems.h"
#include "app/interface/kit/QueltLoc.h"
#include "app/interface/kit/QueltUIFactory.h"
#include "app/interface/panels/CreatorUI.h"
#include "base/Text.h"
#include "base/words/SearchText.h"

namespace Quelt::Creator {

using Factory = UI::QueltUIFactory;

namespace {

constexpr int MeasureOrder = -500;
PerRun<Ref<::Canvas>> measurer;

// Nobody sees it.
Node& Measurer() {
  // Made at the first need and kept for later measurements; made again if the canvas has gone.
  if (!*measurer) {
    ::Canvas& canvas = CreatorUI::Canvas("QueltDocMeasure", MeasureOrder);
    Group& group = canvas.node().Need<Group>();
    group.SetAlpha(0);
    group.SetBlocksHits(false);
    measurer = Ref(canvas);
  }
  return **measurer;
}

// How high each block is. Those that were the same before aren't measured again; items change by themselves.
std::vector<float> Measure(const DocDef& sheet, const std::string& language, const DocView* before) {
  // Not 0, which stands for a block that draws nothing.
  constexpr float Unknown = -1;
  std::vector<float> heights(sheet.blocks.size(), Unknown);
  // Another language has other words, so none of the old heights hold.
  if (before && before->sheet && before->language == language) {
    const std::vector<SheetBlock>& old = before->sheet->blocks;
    for (size_t i = 0; i < heights.size(); ++i) {
      const SheetBlock& block = sheet.blocks[i];
      if (block.t == SheetBlock::ItemProps) continue;
      // Most edits leave blocks in their place, so the same index is tried first. After an
      // insertion at the top the others are found by id and keep their heights.
      const auto known = i < old.size() && old[i].id == block.id ? old.begin() + static_cast<ptrdiff_t>(i)
                                                                 : std::ranges::find(old, block.id, &SheetBlock::id);
      if (known != old.end() && *known == block) heights[i] = before->heights[static_cast<size_t>(known - old.begin())];
    }
  }
  if (std::ranges::find(heights, Unknown) == heights.end()) return heights;
  Box& column = Factory::Rect(Measurer(), "Measure");
  // As wide as the column that DrawSheet fills on a page read from near, so that words wrap at the
  // same places.
  column.SetAnchors({0, 1}).SetPivot({0, 1}).SetSize({DocPages::PageWidth - 2 * DocPages::Margin, 100});
  Factory::Column(column, DocPages::Gap);
  const DocBlocks drawing(language, "", DocBlocks::Measured);
  std::vector<std::pair<size_t, Box*>> drawn;
  for (size_t i = 0; i < heights.size(); ++i) {
    if (heights[i] != Unknown) continue;
    heights[i] = 0;
    if (Box* box = drawing.Draw(column, sheet.blocks[i])) drawn.emplace_back(i, box);
  }
  Layout::Rebuild(column);
  // At least 1, since FindPages takes a height of 0 for the end of a page.
  for (auto [i, box] : drawn) heights[i] = std::max(Layout::Preferred(*box, 1), 1.0f);
  DestroyNow(column.node());
  return heights;
}

// Page 0 means that the block stands on none.
struct OnPage {  // a block
  int page = 0;
  float top = 0, bottom = 0;
};

// Sections begin at headings.
void FindSections(DocView& view, const std::vector<OnPage>& places) {
  // Places run parallel to the blocks of the sheet. The heights of the pages must be known by now,
  // as top and bottom are stored as fractions of them.
  for (size_t i = 0; i < places.size(); ++i) {
    const SheetBlock& block = view.sheet->blocks[i];
    if (block.t == SheetBlock::PageBreak) continue;
    const bool heads = block.t == SheetBlock::Heading;
    // What stands before the first heading gets a section too, under the title of the document.
    if (heads || view.sections.empty()) {
      view.sections.push_back({.id = "s" + std::to_string(view.sections.size() + 1),
                               .title = heads ? DocPages::Unstyled(DocPages::Say(
                                                    block.text, view.language, UI::QueltLoc::Get("docs.block.heading")))
                                              : view.title,
                               .page = 0});
    }
    DocSection& section = view.sections.back();
    const std::string words = DocPages::WordsOf(block, view.language);
    section.text += (section.text.empty() ? "" : "\n") + words;
    // A block that doesn't count as read still adds its text to the section, and so to the search
    // key, but not to the number of words.
    if (block.countsAsRead) section.words += DocPages::CountWords(words);
    if (!block.clue.value_or("").empty()) section.clues.push_back({block.id.value_or(""), *block.clue});
    const OnPage& place = places[i];
    if (place.page == 0) continue;
    // The first block that stands on a page sets page and top; later ones leave them. If a heading
    // is on page 2 and its text runs on to page 3, the section keeps page 2, and its bottom is
    // that of its last block there.
    if (std::exchange(section.page, section.page ? section.page : place.page) == 0)
      section.top = place.top / view.PageHeight(place.page);
    if (place.page == section.page) section.bottom = place.bottom / view.PageHeight(place.page);
  }
  for (DocSection& section : view.sections) {
    // A section of which nothing is drawn points to page 1.
    section.page = std::max(section.page, 1);
    section.key = SearchText::Key(section.text);
  }
}

// A block without looks ends a page, as a break does.
std::vector<OnPage> FindPages(DocView& view) {
  std::vector<OnPage> places(view.heights.size());
  const float room = DocPages::PageHeight(view.landscape) - 2 * DocPages::Margin;
  // The height used on each page, gaps included, parallel to sheetPages.
  std::vector<float> filled{0};
  view.sheetPages.emplace_back();
  const auto turn = [&] {
    view.sheetPages.emplace_back();
    filled.push_back(0);
  };
  for (size_t i = 0; i < view.heights.size(); ++i) {
    if (view.heights[i] <= 0) {
      // Breaks in a row, or one at the very start, turn the page once or not at all, so they leave
      // no empty pages between.
      if (!view.sheetPages.back().empty()) turn();
      continue;
    }
    const float height = view.heights[i] + DocPages::Gap;
    // With a room of 1000 and a gap of 10, a block of 600 fills 610; one of 500 would need 510
    // more, 1120 in all, and goes to the next page. A block higher than the room stays on the page
    // if that is still empty, otherwise turning would never help it.
    if (filled.back() > 0 && filled.back() + height > room) turn();
    const float top = filled.back() + DocPages::Margin;
    places[i] = {static_cast<int>(view.sheetPages.size()), top, top + view.heights[i]};
    // The pointers lead into the view's own copy of the sheet and live as long as that does.
    view.sheetPages.back().push_back(&view.sheet->blocks[i]);
    filled.back() += height;
  }
  // A break at the end has opened a page that nothing followed. A sheet without blocks keeps its
  // one empty page.
  if (view.sheetPages.size() > 1 && view.sheetPages.back().empty()) view.sheetPages.pop_back();
  // A text that is longer than a page makes its own longer.
  for (size_t page = 0; page < view.sheetPages.size(); ++page)
    view.pageHeights.push_back(std::max(room, filled[page] - DocPages::Gap) + 2 * DocPages::Margin);
  return places;
}

}  // namespace

DocPages::View DocPages::Layout(const DocDef& sheet, const std::string& language, const View& before) {
  auto view = std::make_shared<DocView>();
  view->reference = sheet.Ref();
  view->language = language;
  view->title = Say(sheet.title, language, sheet.Name());
  view->version = sheet.version;
  view->landscape = sheet.page == DocDef::Landscape;
  view->keywords = sheet.keywords;
  // Copied before anything is measured or placed, because the pages point into this copy; later
  // edits of the creator's document don't reach the view.
  view->sheet = std::make_shared<const DocDef>(sheet);
  view->heights = Measure(*view->sheet, language, before.get());
  // FindPages runs first, as its result is the argument, and fills in the pages and their heights.
  FindSections(*view, FindPages(*view));
  return view;
}

// ---- words

std::string DocPages::Say(const LocText& text, const std::string& language, std::string_view fallback) {
  // First the asked language, then what the text gives without one, then the fallback.
  std::string own = text.In(language);
  if (own.empty()) own = text.Get();
  return own.empty() ? std::string(fallback) : own;
}

// In the order of the block's list, leaving out keys that the item lacks. If it lacks them all the
// result is empty; all properties are shown just when the list itself is empty. The pointers
// belong to the item and mustn't outlive it.
std::vector<const ItemProperty*> DocPages::Shown(const SheetBlock& block, const ItemDef& item) {
  std::vector<const ItemProperty*> shown;
  for (const std::string& key : block.show) {
    if (const ItemProperty* property = item.Property(key)) shown.push_back(property);
  }
  if (block.show.empty()) {
    for (const ItemProperty& property : item.properties) shown.push_back(&property);
  }
  return shown;
}

std::string DocPages::WordsOf(const SheetBlock& block, const std::string& language) {
  std::vector<std::string> lines;
  if (block.t == SheetBlock::Table) {
    for (const auto& row : block.rows) {
      std::vector<std::string> cells;
      for (const LocText& cell : row) cells.push_back(Say(cell, language));
      lines.push_back(::Text::Join(cells, "  "));
    }
  } else if (block.t == SheetBlock::Steps) {
    for (const LocText& step : block.items) lines.push_back(Say(step, language));
  } else if (block.t == SheetBlock::Picture) {
    return Say(block.caption, language);
  } else if (block.t == SheetBlock::ItemProps) {
    const QueltItems::Typed item = block.item ? QueltItems::Known(*block.item) : nullptr;
    // While the item isn't known the block has no words, so the section's text and count go
    // without them until the next Layout.
    if (!item) return {};
    lines.push_back(item->Name());
    for (const ItemProperty* property : Shown(block, *item))
      lines.push_back(
          UI::QueltLoc::GetIn(language, "common.labelValue",
                              {Say(property->name, language, property->key), property->Words(property->value)}));
  } else {
    return Say(block.text, language);
  }
  return ::Text::Join(lines, "\n");
}

}  // namespace Quelt::Creator
