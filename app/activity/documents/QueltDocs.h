#pragma once
#include "app/activity/documents/DocDef.h"
#include "app/making/documents/QueltLibraryStore.h"
#include "app/network/hub/ForPeople.h"
#include "app/space/elements/ElementFeature.h"
#include "base/PerRun.h"
#include "rooms/notebooks/DocReading.h"

namespace Quelt::Creator {

// What the scene says of documents, on the element that keeps it.
class SceneDocs final : public ElementFeature<SceneDocsBlock> {
 public:
  bool HidesWords() const override { return true; }
  void OnCreate() override;
};

struct DocClue;
struct DocView;

// Documents that people read in a space: the creator's own, PDFs among their files, what was given to a player,
// searching in knowledge bases, and how far one has read.
class QueltDocs {
 public:
  using Store = QueltLibraryStore<DocDef>;
  static constexpr const char *ShareKey = "read", *SecondsKey = "readFor";  // see PersonValues
  static constexpr const char *GivenKey = "dg", *ReadKey = "dr";            // of what players show of themselves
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
  static inline PerRun<Event<>> PdfsChanged;            // one was added here
  static std::string PdfName(int id);
  static void NamePdf(int id, const std::string& name);
  static Task<std::vector<std::string>> PdfText(int id);  // of each page; empty if it has none. Throws without a line

  // ---- names. The first answers at once, and better once the document was fetched.
  static std::string NameOf(const std::string& reference);
  static Task<std::string> NameOfAsync(std::string reference);

  // ---- given to players
  static std::vector<std::string> Given(const RoomPlayer* player = nullptr);  // without one: to oneself
  static void GiveHere(const std::string& reference, bool notice);
  // To these, or to everybody when none are named.
  static void Give(const std::string& reference, const ForPeople::People& people = std::nullopt);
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

  // ---- reading. What happens to whoever plays here; documents are named by their reference.
  static inline PerRun<Event<const std::string&>> Opened;
  static inline PerRun<Event<const std::string&, int>> Paged;  // turned to that page
  static inline PerRun<Event<const std::string&, const std::string&>> SectionRead;
  static inline PerRun<Event<const DocView&, const DocClue&>> ClueRead;  // in a section that was just read
  static inline PerRun<Event<const std::string&>> Finished;              // all of it was read, for the first time
  static inline PerRun<Event<const std::string&, const std::string&, int>> Searched;  // where, the words, how many hits

  static int ReadShare(const std::string& reference);  // in hundredths
  static float SecondsOn(const std::string& reference);
  static bool HasRead(const std::string& reference, const RoomPlayer* player = nullptr);  // through; null: oneself
  static bool HasReadSection(const std::string& reference, const std::string& section);   // oneself
  static std::vector<std::string> ReadList(const RoomPlayer* player = nullptr);  // what somebody has read through
  static bool KeepsReading();  // how far people have read counts for their next visit to this scene too

  static const DocReadings& ReadHere();  // in this scene, by oneself
  // A person's reading in a session, for its hosts. None when it can't be had.
  static Task<std::optional<DocReadings>> ReadingOf(std::string session, std::string user);

  // ---- said by the reader
  static void RaiseOpened(const DocView& view);
  static void RaisePaged(const std::string& reference, int page);
  static void RaiseSearch(const std::string& where, const std::string& words, int hits);
  static DocReading& Reading(const std::string& reference);
  static float SecondsFor(int words);  // that a section must be seen to count as read
  // One looks at a page for some time. `seen` keeps how long each section was seen since the document was opened, and
  // `seenTo` says how far down the page has been in view: what lies lower wasn't read.
  static void Tick(const DocView& view, int page, float seconds, std::map<std::string, float>& seen, float seenTo = 1);
  static void Flush();  // sends now what was read

  static void Boot();

 private:
  static void BootReading();
  static void Done(const DocView& view);
};

}  // namespace Quelt::Creator
