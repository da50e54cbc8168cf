#include <barrier>
#include <thread>

#include "app/activity/documents/DocReader.h"
#include "app/activity/documents/QueltDocBoard.h"
#include "app/activity/documents/QueltDocs.h"
#include "app/activity/documents/studio/SheetStudio.h"
#include "app/making/library/QueltLibraryFiles.h"
#include "app/people/pointing/QueltInteractable.h"
#include "app/space/elements/QueltRecords.h"
#include "base/data/Files.h"
#include "engine/interface/graphics/Image.h"
#include "engine/scene/Scene.h"
#include "service/content/FileStore.h"
#include "tests/bench/Bench.h"
#include "tests/support/app/Visitor.h"

using namespace Quelt::Creator;

namespace {

// Pages with so many lines of words. `rare` stands on the last one.
std::string Pdf(int pages, int lines, const std::string& rare = "end") {
  std::string pdf = "%PDF-1.4\n1 0 obj<</Type/Catalog/Pages 2 0 R>>endobj\n", kids;
  pdf += "3 0 obj<</Type/Font/Subtype/Type1/BaseFont/Helvetica>>endobj\n";
  for (int page = 0; page < pages; ++page) {
    const std::string id = std::to_string(4 + 2 * page), words = std::to_string(5 + 2 * page);
    std::string drawing = "BT /F 11 Tf 14 TL 50 790 Td ";
    for (int line = 0; line < lines; ++line)
      drawing += "(Line " + std::to_string(line) + " of page " + std::to_string(page + 1) +
                 " says what everybody should know.) Tj T* ";
    if (page + 1 == pages) drawing += "(" + rare + ") Tj";
    drawing += " ET";
    kids += id + " 0 R ";
    pdf += id + " 0 obj<</Type/Page/Parent 2 0 R/MediaBox[0 0 595 842]/Resources<</Font<</F 3 0 R>>>>/Contents " +
           words + " 0 R>>endobj\n" + words + " 0 obj<</Length " + std::to_string(drawing.size()) + ">>stream\n" +
           drawing + "\nendstream endobj\n";
  }
  return pdf + "2 0 obj<</Type/Pages/Kids[" + kids + "]/Count " + std::to_string(pages) +
         ">>endobj\ntrailer<</Root 1 0 R>>\n%%EOF\n";
}

std::string Store(Visitor& mila, const std::string& name, std::string bytes) {
  auto stored = QueltLibraryFiles::Store(
      {.name = name + ".pdf", .bytes = std::move(bytes), .type = "PDF", .mime = "application/pdf"});
  mila.Until([&] { return stored.Done(); });
  return DocRef::OfPdf(IntOf(*stored.Result(), "id"));
}

double Since(std::chrono::steady_clock::time_point start) {
  return std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count();
}

}  // namespace

// From the click until the first page of a long document is seen.
MEASURE("reader.open", "s") {
  Visitor mila;
  const std::string document = Store(mila, "Manual", Pdf(600, 40));
  mila.Run(1);
  const auto start = std::chrono::steady_clock::now();
  DocReader::Open(document);
  mila.Until([] {
    Node* window = Scenes::Kept().Find("QueltDocReader");
    Node* page = window ? window->Find("Page") : nullptr;
    Node* picture = page ? page->Child("Picture") : nullptr;
    return picture && picture->Get<Image>()->sprite();
  });
  const double seconds = Since(start);
  DocReader::Close();
  return seconds;
}

// A class of 20 turns the page together: until the last of them has it.
MEASURE("reader.turn", "ms") {
  constexpr int Readers = 20, Turns = 8;
  const std::string folder = Files::Temporary() + "/bench-pages";
  std::filesystem::remove_all(folder);
  std::vector<double> times;
  {
    FileStore files(folder);
    const std::string link = files.Keep("manual.pdf", Pdf(60, 40));
    const auto get = [&](int page) {
      std::string path = FileStore::Page(link, page);
      path = path.substr(path.find("files/"));
      return files.Find(path).has_value();
    };
    get(1);
    for (int turn = 0; turn < Turns; ++turn) {
      std::this_thread::sleep_for(std::chrono::milliseconds(600));  // somebody reads
      std::barrier begin(Readers + 1);
      std::vector<std::jthread> readers;
      for (int i = 0; i < Readers; ++i) {
        readers.emplace_back([&] {
          begin.arrive_and_wait();
          get(turn + 2);
        });
      }
      begin.arrive_and_wait();
      const auto start = std::chrono::steady_clock::now();
      readers.clear();
      times.push_back(Since(start) * 1000);
    }
  }
  std::filesystem::remove_all(folder);
  return *std::ranges::max_element(times);
}

// A rare word in 50 documents with 3,000 pages, once they were read.
MEASURE("docs.search", "ms") {
  Visitor mila;
  std::vector<std::string> documents;
  for (int i = 0; i < 50; ++i)
    documents.push_back(Store(mila, "Part " + std::to_string(i), Pdf(60, 40, i == 40 ? "zebra" : "end")));
  const auto search = [&] {
    auto found = QueltDocs::Search("zebra", std::vector<std::string>(), documents);
    mila.Until([&] { return found.Done(); });
    return found.Result().size();
  };
  Expect(search() == 1, "The word wasn't found");
  return Quickest(10, [&] { QueltDocs::Search("zebra", std::vector<std::string>(), documents).Result(); }) * 1000;
}

// One of 100 blocks changed, until the page shows it.
MEASURE("sheet.edit", "ms") {
  Visitor mila;
  DocDef sheet;
  sheet.title.Set("en", "Manual");
  for (int i = 0; i < 100; ++i) {
    SheetBlock block;
    block.id = sheet.NewBlockId();
    block.t = i % 10 ? SheetBlock::Text : SheetBlock::Heading;
    block.text.Set("en",
                   "Paragraph " + std::to_string(i) + " says **what** everybody should know, in two lines or so.");
    sheet.blocks.push_back(std::move(block));
  }
  auto made = QueltDocs::Library().Create(sheet);
  mila.Until([&] { return made.Done(); });
  SheetStudio::Open(*made.Result().document);
  mila.Run(1);
  SheetStudio& studio = SheetStudio::Current();
  std::vector<double> times;
  for (int i = 0; i < 60; ++i) {
    const auto start = std::chrono::steady_clock::now();
    studio.draft().Type("b2/text/en",
                        [&](DocDef& open) { open.blocks[1].text.Set("en", "Changed " + std::to_string(i)); });
    Layout::Update();
    times.push_back(Since(start) * 1000);
    mila.stage.Frame();
  }
  std::ranges::sort(times);
  return times[30];
}

// What 50 boards cost in a frame in which nothing happens.
MEASURE("boards.frame", "ms") {
  Visitor mila;
  DocDef sheet;
  sheet.title.Set("en", "Plan");
  sheet.blocks.emplace_back();
  sheet.blocks[0].id = "b1";
  auto made = QueltDocs::Library().Create(sheet);
  mila.Until([&] { return made.Done(); });
  const Json block{{"docboard", {{"doc", made.Result().document->Ref()}}}};
  for (int i = 0; i < 50; ++i) {
    Node& thing = mila.stage.Add("Thing");
    thing.SetPosition({static_cast<float>(i), 0, 0});
    RuntimeMadeObject& element = thing.Add<RuntimeMadeObject>();
    element.objectApiID = std::to_string(20'000'000 + i);
    QueltRecords::Adopt(element, WriteJson(block));
  }
  mila.Until([] {
    return std::ranges::all_of(QueltDocBoard::Present(), [](const QueltDocBoard* one) { return one->PageCount() > 0; });
  });
  mila.Run(1);
  const std::vector<QueltDocBoard*> boards = QueltDocBoard::Present();
  std::vector<QueltInteractable*> prompts;
  for (Node* root : Scenes::Active().roots()) {
    if (root->name == "QueltDocFace") prompts.push_back(root->Get<QueltInteractable>());
  }
  Expect(prompts.size() == boards.size(), "Not every board can be used");
  const size_t before = Allocations();
  const double seconds = Quickest(200, [&] {
    for (QueltInteractable* prompt : prompts) prompt->OnFrame();
    for (QueltInteractable* prompt : prompts) prompt->OnLateFrame();
    for (QueltDocBoard* board : boards) board->OnLateFrame();
  });
  Expect(Allocations() == before, "A calm board asks for memory");
  return seconds * 1000;
}
