/*
 * Fills a visitor's library up to 500 documents and times how long its window needs to list them.
 * The documents are posted to the service first; then the store is reset and left a second to
 * settle before the clock starts. The result is the whole wait in milliseconds, while the other
 * figures go to stderr.
 */
#include "app/activity/documents/DocsSection.h"
#include "engine/scene/Scene.h"
#include "tests/bench/Bench.h"
#include "tests/support/app/Visitor.h"

using namespace Quelt::Creator;

namespace {

constexpr int ManyDocuments = 500;
constexpr size_t Size = 20 << 10;

DocDef Sample(int number) {
  DocDef base;
  base.kind = DocDef::Knowledge;
  base.title.Set("en", "Knowledge " + std::to_string(number));
  size_t bytes = 0;
  // The size is taken from the whole written record after each chapter, so the document ends with
  // the chapter that brings it to 20 KiB or more.
  for (int chapter = 0; bytes < Size; ++chapter) {
    DocChapter& added = base.chapters.emplace_back();
    // Chapter 2 of document 5 gets 2 * 7919 + 5 = 15843, so the names within one document differ.
    added.name.Set("en", "Chapter " + std::to_string(chapter * 7919 + number) + " of what everybody should know");
    for (int i = 0; i < 8; ++i) added.docs.push_back(DocRef::OfPdf(chapter * 31 + i + number));
    bytes = Record::Write(base).size();
  }
  return base;
}

}  // namespace

// From the click on the library until all documents are listed and cards fill its window. Beside it stand the longest
// frame, and when the first cards were there.
MEASURE("documents.open", "ms") {
  Visitor mila;
  QueltDocs::Store& library = QueltDocs::Library();
  mila.Until([&] { return library.LoadMine().Done(); });
  std::vector<Task<QueltCreatorApi::Reply>> made;
  // Counts on from what the library already holds, so a run on a filled library posts only the
  // rest.
  for (int i = static_cast<int>(library.Mine().size()); i < ManyDocuments; ++i) {
    const DocDef document = Sample(i);
    made.push_back(QueltCreatorApi::Post("Library/create/documents", {{"content", Record::ToTree(document)}}));
    // Waits for the latest post only. Earlier ones may still be under way, which is why the wait
    // for the whole list follows the loop.
    if (i % 20 == 19) mila.Until([&] { return made.back().Done(); });
  }
  mila.Until([&] { return std::ranges::all_of(made, [](const auto& one) { return one.Done(); }); });
  library.Reset();
  mila.Run(1);
  mila.longestFrame = 0;
  double seconds = 0, first = 0;
  const auto start = std::chrono::steady_clock::now();
  QueltLibrary::Open("documents");
  const double click = std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count();
  mila.Until([&] {
    Node* cards = Scenes::Kept().Find("Cards");
    const auto* grid = cards ? cards->Get<LazyGrid>() : nullptr;
    // Written anew at each look, so the value that remains is the moment at which the condition
    // held.
    seconds = std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count();
    const bool shown = grid && grid->Complete() && grid->CardOf(10);
    if (!first && shown) first = seconds;
    return library.MineRead() && shown;
  });
  Expect(library.Mine().size() == ManyDocuments, "Not all documents are there");
  std::fprintf(stderr, "the click takes %.1f ms, the longest frame %.1f ms, the first cards are there after %.0f ms\n",
               click * 1000, mila.longestFrame * 1000, first * 1000);
  QueltLibrary::Close();
  return seconds * 1000;
}
