/*
 * Builds two sample sheets in memory, stores them in the document library, and shows them in the
 * studio, in the reader and on boards in a space. What the library gives back, not the sample
 * itself, is used from then on, because boards and reader ask for a document by its reference.
 * Library calls answer later, so a helper keeps the visitor running until they are done. A studio
 * or reader is closed before the next view opens over it.
 */
#include "app/activity/documents/DocReader.h"
#include "app/activity/documents/DocsHost.h"
#include "app/activity/documents/DocsSection.h"
#include "app/activity/documents/QueltDocBoard.h"
#include "app/activity/documents/studio/SheetStudio.h"
#include "app/activity/documents/studio/SheetTemplates.h"
#include "app/interface/kit/QueltLoc.h"
#include "app/interface/panels/QueltPointerMode.h"
#include "app/interface/screen/DeviceManager.h"
#include "app/making/catalogue/QueltObjectLibrary.h"
#include "app/making/toolbox/TileSpawner.h"
#include "app/space/elements/QueltRecords.h"
#include "engine/render/Camera.h"
#include "tests/pictures/Pictures.h"
#include "tests/pictures/Stand.h"

using namespace Quelt::Creator;

namespace {

// Turns a task into a plain value: the visitor goes on running while the task works, and the
// result is read after that.
template <class T>
T ResultOf(Visitor& visitor, Task<T> task) {
  visitor.Until([&] { return task.Done(); });
  return task.Result();
}

// Words are filed under "en" whatever language they are in. Without words the text stays unset, as
// for tables, steps and page breaks, whose content is elsewhere or absent.
SheetBlock Block(std::string_view type, std::string_view words = {}) {
  SheetBlock block;
  block.t = type;
  if (!words.empty()) block.text.Set("en", words);
  return block;
}

// Serves for the cells of a table row and equally for the items of a list of steps.
std::vector<LocText> Row(std::initializer_list<const char*> cells) {
  std::vector<LocText> row;
  for (const char* cell : cells) row.emplace_back().Set("en", cell);
  return row;
}

// Read from the right: its steps, its table and its note as well.
DocDef Arabic() {
  // The title and the words are filed under "en" although they are Arabic, so the language key
  // can't tell the reading direction here; the letters themselves have to.
  DocDef sheet;
  sheet.title.Set("en", "سلامة المختبر");
  sheet.blocks = {Block("heading", "سلامة المختبر"),
                  Block("text", "البس **النظارة** قبل أن تبدأ.\n- لا تأكل هنا\n- اغسل يديك"),
                  Block("callout", "اسأل إن لم تكن متأكدا."), Block("table"), Block("steps")};
  // The numbers count into the list above: heading 0, text 1, callout 2, table 3, steps 4. A block
  // put in before the table shifts both.
  sheet.blocks[3].rows = {Row({"المادة", "اللون"}), Row({"ماء", "شفاف"}), Row({"نحاس", "أحمر"})};
  sheet.blocks[4].items = Row({"افتح النافذة", "البس النظارة", "ابدأ"});
  return sheet;
}

DocDef Drill() {
  DocDef sheet;
  sheet.title.Set("en", "Fire drill");
  // Both templates go into the same sheet, one after the other, and the blocks added by hand
  // follow behind a page break, so the sheet has more than one page.
  SheetTemplates::Apply(sheet, "fact", "Fire drill");
  SheetTemplates::Apply(sheet, "procedure", "Fire drill");
  sheet.blocks.push_back(Block("pagebreak"));
  sheet.blocks.push_back(Block("heading", "Where to meet"));
  sheet.blocks.push_back(
      Block("text", "At the **gate**. Count everybody there.\n- the class\n- visitors\n- whoever was alone"));
  sheet.blocks.push_back(Block("table"));
  // Fills the table pushed just before; another block pushed in between would get the rows
  // instead.
  sheet.blocks.back().rows = {Row({"Floor", "Way out"}), Row({"Ground floor", "The garden door"}),
                              Row({"Gallery", "The stairs, then the front door"})};
  // Blocks that already have an id keep it. Each new id is stored before the next one is asked
  // for.
  for (SheetBlock& block : sheet.blocks) {
    if (!block.id) block.id = sheet.NewBlockId();
  }
  return sheet;
}

}  // namespace

// A sheet while it is written, and as people read it.
PICTURE("sheets") {
  for (bool phone : {false, true}) {
    Visitor mila;
    Picture::OnDevice(phone);
    const std::string device = phone ? "-phone" : "";
    // Held as a value of its own, since the result it is taken from ends with this statement.
    const DocDef drill = *ResultOf(mila, QueltDocs::Library().Create(Drill())).document;
    SheetStudio::Open(drill);
    Picture::Save(mila, "sheets-studio" + device, 1.2);
    mila.stage.Click("Preview/Page/Blocks/Steps");
    Picture::Save(mila, "sheets-studio-steps" + device, 1.2);
    if (!DeviceManager::IsMobile()) {
      // French is set before the template is clicked, so that what the click opens comes up in
      // French. The popup is then cancelled, so the template is not applied to the sheet.
      Quelt::UI::QueltLoc::SetLanguage("fr");
      mila.stage.Click("Template_fact");
      Picture::Save(mila, "sheets-studio-french", 1.2);
      Quelt::UI::QueltLoc::SetLanguage("en");
      mila.stage.Click("QueltPopup/Blocker/Panel/Buttons/CancelButton");
    }
    SheetStudio::Current().window().Closing();
    // The word passed last does occur in the sheet: "gate" is in the text after the page break.
    // The Arabic sheet gets a word from its own text in the same way.
    DocReader::Open(drill.Ref(), 1, {}, "gate");
    Picture::Save(mila, "sheets-reader" + device, 2);
    DocReader::Close();
    const DocDef arabic = *ResultOf(mila, QueltDocs::Library().Create(Arabic())).document;
    DocReader::Open(arabic.Ref(), 1, {}, "النظارة");
    Picture::Save(mila, "sheets-arabic" + device, 2);
    DocReader::Close();
  }
}

// A board in a space from 3 m away, what one reads there, and what the host sees of it.
PICTURE("boards") {
  Visitor mila;
  Picture::SetSize({1280, 720});
  mila.Row(mila.FindScene("What comes first")).startOnlineDirectly();
  // A board that is present may still be without pages, and a picture of it would be empty, so
  // having a page is what counts.
  const auto drawn = [] {
    return std::ranges::any_of(QueltDocBoard::Present(), [](const QueltDocBoard* one) { return one->PageCount() > 0; });
  };
  if (!mila.Arrive() || !mila.Until(drawn)) return;
  QueltPointerMode::SetFreeCursor(true);
  const QueltDocBoard& board = *QueltDocBoard::Present()[0];
  const Vector3 place = board.node().position(), front = board.node().rotation() * Forward;
  // Three metres out along the board's front. The visitor is put on the floor there, and the
  // heading is the front reversed: for a front of (1, 0, 0) that is -90 degrees, looking back at
  // the board.
  const Vector3 from = place + front * 3;
  Stand(mila, {from.x, 0, from.z}, std::atan2(-front.x, -front.z) * 180 / Pi);
  Picture::Save(mila, "sheets-board", 1.2);
  QueltDocBoard::Present()[0]->Use();
  Picture::Save(mila, "sheets-board-reader", 4);
  // Using the board has opened the reader, which would otherwise cover the host's view.
  DocReader::Close();
  DocsHost::Open();
  Picture::Save(mila, "sheets-report", 2);
}

// As a trainer hangs one up: on the board on wheels, which has feet before it.
PICTURE("sheet-on-whiteboard") {
  using Catalogue = Quelt::Library::QueltObjectLibrary;
  Visitor mila;
  Picture::SetSize({1280, 720});
  if (!mila.EnterStudio()) return;
  const DocDef drill = *ResultOf(mila, QueltDocs::Library().Create(Drill())).document;
  bool read = false;
  auto& models = Catalogue::Of(Catalogue::Family::Models);
  // The callback sets a local flag by reference, so the wait has to stay in this function. Its
  // text is ignored: if loading brought nothing, the list below is empty, no item is found and the
  // picture ends.
  models.Load(Action<const std::string&>([&read](const std::string&) { read = true; }));
  mila.Until([&] { return read; });
  const auto items = models.All().value_or(Catalogue::Items());
  const bool french = Quelt::UI::QueltLoc::Language() == "fr";
  // Items are compared by their shown name, which depends on the language, so both names have to
  // match the catalogue's.
  const auto item = std::ranges::find(items, french ? "Tableau blanc à roulettes" : "Whiteboard on wheels",
                                      [](const auto& one) { return one->Name(); });
  if (item == items.end()) return;
  ToolBoxBTN tile;
  tile.data = (*item)->record;
  const Ref<RuntimeMadeObject> board = ResultOf(mila, TileSpawner::Place(tile));
  mila.Run(2);
  // The whiteboard is an ordinary thing until this block is written into its record with the
  // sheet's reference and the side to hang it on.
  const DocBoardBlock block{.doc = drill.Ref(), .face = "front"};
  QueltRecords::Write(*board, DocBoardBlock::Block, Record::ToTree(block, Record::Blocks));
  // The check for an empty list comes first, because [0] needs at least one board.
  if (!mila.Until([] { return !QueltDocBoard::Present().empty() && QueltDocBoard::Present()[0]->PageCount() > 0; }))
    return;
  // Nearer than at the other board: 1.6 before the front, again looking back at it.
  const Vector3 from = board->node().position() + board->node().forward() * 1.6f, front = board->node().forward();
  Stand(mila, {from.x, 0, from.z}, std::atan2(-front.x, -front.z) * 180 / Pi);
  Picture::Save(mila, "sheets-whiteboard", 3);  // by then, the view has stepped aside
}
