#pragma once
#include "app/making/documents/DocDef.h"
#include "app/making/documents/QueltLibraryStore.h"
#include "app/space/elements/ElementFeature.h"
#include "base/PerRun.h"

namespace Quelt::Creator {

// What the scene says of documents, on the element that keeps it.
class SceneDocs final : public ElementFeature<SceneDocsBlock> {};

// Documents that people read in a space: the creator's own, PDFs among their files, what was given to a player, and
// searching in knowledge bases.
class QueltDocs {
 public:
  using Store = QueltLibraryStore<DocDef>;
  static constexpr const char *GivenKey = "dg", *ReadKey = "dr";  // of what players show of themselves
  static constexpr const char *OpenNotice = "docs.open", *GiveNotice = "docs.give", *CloseNotice = "docs.close";

  static Store& Library();
  static LibraryHeader Header(const DocDef& document);
  static void NameAsCopy(DocDef& document);
  static Task<Store::Made> Duplicate(DocDef document);

  // ---- PDFs
  struct Pdf {
    int id = 0;
    std::string title, file;
  };
  static Task<std::optional<std::vector<Pdf>>> Pdfs();  // none when nobody answers
  static std::string PdfName(int id);
  static void NamePdf(int id, const std::string& name);
  static Task<std::vector<std::string>> PdfText(int id);  // of each page; empty if it has none

  // ---- names. The first answers at once, and better once the document was fetched.
  static std::string NameOf(const std::string& reference);
  static Task<std::string> NameOfAsync(std::string reference);

  // ---- given to players
  static std::vector<std::string> Given(const RoomPlayer* player = nullptr);  // without one: to oneself
  static void GiveHere(const std::string& reference, bool notice);
  static inline PerRun<Event<>> GivenChanged;
  // To these, or to everybody when none are named.
  static void Give(const std::string& reference, const std::vector<RoomPlayer*>& people = {});
  static void Open(const std::string& reference, int page, const std::vector<RoomPlayer*>& people = {});
  static void CloseReader(const std::vector<RoomPlayer*>& people = {});

  // ---- knowledge
  static std::vector<std::string> SceneKnowledge();  // the bases of this scene
  struct Hit {
    std::string reference, title;
    std::string chapter, kb;  // empty for documents outside of a knowledge base
    int page = 1;
    std::string section, snippet;  // where in it, and the words around
  };
  // Without knowledge bases in those of the scene.
  static Task<std::vector<Hit>> Search(std::string text, std::optional<std::vector<std::string>> knowledgeBases = {},
                                       std::vector<std::string> alsoDocs = {});

  static void Boot();
};

}  // namespace Quelt::Creator
