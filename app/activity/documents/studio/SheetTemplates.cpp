/*
 * Fills sheets with starting content and makes single new blocks, with localized words that tell
 * the writer what belongs there. Apply empties the sheet, adds the title as a heading and hands
 * over to the helper for the chosen template, which appends its blocks through Add. NewBlock only
 * returns a block, and its caller decides where it goes.
 */
#include "app/activity/documents/studio/SheetTemplates.h"

#include "app/interface/kit/QueltLoc.h"

namespace Quelt::Creator {

using UI::QueltLoc;

namespace {

std::string Say(std::string_view key) { return QueltLoc::Get(key); }
std::string Say(std::string_view key, int number) { return QueltLoc::Get(key, {static_cast<int64_t>(number)}); }

// The reference leads into the vector of blocks, and the next Add may move that memory. Finish
// with one block before adding another.
SheetBlock& Add(DocDef& sheet, std::string_view type, std::string_view words = {}) {
  SheetBlock block;
  block.id = sheet.NewBlockId();
  block.t = type;
  if (!words.empty()) block.text = LocText(words);
  return sheet.blocks.emplace_back(std::move(block));
}

std::vector<LocText> Row(std::initializer_list<std::string> cells) {
  std::vector<LocText> row;
  for (const std::string& cell : cells) row.emplace_back(cell);
  return row;
}

void AddProcedure(DocDef& sheet) {
  Add(sheet, SheetBlock::Text, Say("docs.tpl.procedure.intro"));
  SheetBlock& steps = Add(sheet, SheetBlock::Steps);
  // Filled before the callout is added, while `steps` is still good.
  for (int i = 1; i <= 4; ++i) steps.items.emplace_back(Say("docs.tpl.procedure.step", i));
  Add(sheet, SheetBlock::Callout, Say("docs.tpl.procedure.warning")).tone = "warning";
}

void AddQuestions(DocDef& sheet) {
  // Each question and its answer share one text block: the question between ** marks, the answer
  // on the next line.
  for (int i = 1; i <= 3; ++i)
    Add(sheet, SheetBlock::Text, "**" + Say("docs.tpl.faq.question", i) + "**\n" + Say("docs.tpl.faq.answer"));
}

void AddContact(DocDef& sheet) {
  SheetBlock& table = Add(sheet, SheetBlock::Table);
  // The rows are pairs of a label and a value, so the first one is no heading.
  table.header = false;
  for (const char* line : {"role", "phone", "email", "where"})
    table.rows.push_back(Row({Say(std::string("docs.tpl.contact.") + line), "..."}));
  Add(sheet, SheetBlock::Callout, Say("docs.tpl.contact.note")).tone = "tip";
}

void AddFacts(DocDef& sheet) {
  Add(sheet, SheetBlock::Callout, Say("docs.tpl.fact.key"));
  Add(sheet, SheetBlock::Table).rows = {Row({Say("docs.tpl.fact.what"), Say("docs.tpl.fact.value")}),
                                        Row({Say("docs.tpl.fact.row", 1), "..."}),
                                        Row({Say("docs.tpl.fact.row", 2), "..."})};
  Add(sheet, SheetBlock::Text, Say("docs.tpl.fact.text"));
}

}  // namespace

std::string_view SheetTemplates::Icon(std::string_view id) {
  if (id == "procedure") return "route";
  if (id == "faq") return "forum";
  if (id == "contact") return "badge";
  return id == "blank" ? "description" : "info";
}

void SheetTemplates::Apply(DocDef& sheet, const std::string& id, std::string_view title) {
  // The id is stored as given, even if no branch below knows it; such an id gets the blocks of
  // "fact", which has no branch of its own.
  sheet.sheetTemplate = id;
  sheet.blocks.clear();
  Add(sheet, SheetBlock::Heading, title);
  if (id == "procedure")
    AddProcedure(sheet);
  else if (id == "faq")
    AddQuestions(sheet);
  else if (id == "contact")
    AddContact(sheet);
  else if (id == "blank")
    Add(sheet, SheetBlock::Text, Say("docs.tpl.blank.text"));
  else
    AddFacts(sheet);
}

SheetBlock SheetTemplates::NewBlock(const DocDef& sheet, std::string_view type) {
  SheetBlock block;
  // The sheet is asked for an id but not changed. Insert the block before asking for another one,
  // as Add does.
  block.id = sheet.NewBlockId();
  block.t = type;
  // A table starts with two rows of two cells and steps start with two entries; the types not
  // named here stay without content.
  if (type == SheetBlock::Heading || type == SheetBlock::Text || type == SheetBlock::Callout)
    block.text = LocText(Say("docs.block." + block.t + ".default"));
  if (type == SheetBlock::Table)
    block.rows = {Row({Say("docs.block.table.col", 1), Say("docs.block.table.col", 2)}), Row({"...", "..."})};
  if (type == SheetBlock::Steps)
    block.items = Row({Say("docs.tpl.procedure.step", 1), Say("docs.tpl.procedure.step", 2)});
  return block;
}

std::string_view SheetTemplates::IconOf(std::string_view type) {
  // Goes by position: the icon at 2 belongs to the type at 2 in SheetBlock::Types. A new or moved
  // type needs the same change here. An unknown type gets the first icon.
  constexpr std::array<std::string_view, 8> Icons{
      "text_fields_lg", "description", "image", "grid_view", "route", "info", "inventory_2", "vertical_align_bottom"};
  const auto known = std::ranges::find(SheetBlock::Types, type);
  return known == SheetBlock::Types.end() ? Icons[0] : Icons[static_cast<size_t>(known - SheetBlock::Types.begin())];
}

}  // namespace Quelt::Creator
