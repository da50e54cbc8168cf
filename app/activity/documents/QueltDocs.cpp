/*
 * Looks after a creator's documents: their store, the names and text of PDFs, what players have
 * been given, and the search through knowledge bases. The store, PDF names and PDF texts live in
 * one state per run, filled as they are asked for. Give, Open and CloseReader send notices, and
 * the handlers set up in Boot carry them out where they arrive, so Boot has to run before a device
 * can react to them. Search collects the documents of the bases, loads them one after the other
 * and reports how much it found.
 */
#include "app/activity/documents/QueltDocs.h"

#include "app/activity/documents/DocPages.h"
#include "app/activity/documents/DocReader.h"
#include "app/activity/players/QueltPlayers.h"
#include "app/interface/notices/PlayNotice.h"
#include "app/making/documents/QueltLibraryUsage.h"
#include "app/network/hub/QueltCreatorNet.h"
#include "app/network/hub/QueltSessions.h"
#include "app/space/elements/QueltRecords.h"
#include "app/space/nodes/QueltHiddenRecord.h"
#include "base/Text.h"
#include "base/words/SearchText.h"

namespace Quelt::Creator {

using UI::QueltLoc;

namespace {

constexpr size_t ShortestSearch = 2;

struct OpenedPage {
  std::string d;
  // Without a page the handler in Boot opens the first one.
  std::optional<int> p;
  FIELDS(d, p)
};

struct State {
  Own<QueltDocs::Store> store;
  std::map<int, std::string> pdfNames;
  // The tasks are kept and not just their results, so that those who ask while a text is still on
  // its way share one request.
  std::map<int, Task<std::vector<std::string>>> pdfText;
};
PerRun<State> state;

// A lost reply makes the task fail, which lets PdfText start over. A refusal or a PDF without text
// gives an empty list, and that answer is kept.
Task<std::vector<std::string>> FetchText(int id) {
  QueltCreatorApi::Reply reply = co_await QueltCreatorApi::Insist("Documents/text/" + std::to_string(id));
  if (reply.Lost()) throw std::runtime_error("nobody answers");  // the next who asks tries again
  const Json& data = reply.data.is_object() ? reply.data : reply.body;
  std::vector<std::string> pages;
  if (!reply.ok || !FlagOf(data, "hasText")) co_return pages;
  for (const Json& page : PartOf(data, "pages")) {
    // A page without a number follows the last one so far: after two pages it is taken as 3.
    const int number = IntOf(page, "n", static_cast<int>(pages.size()) + 1);
    // Bounds the resize below, so one odd number can't make the list huge.
    if (number < 1 || number > 10000) continue;
    // Page n is always at n - 1. If pages 1 and 3 have come, the list has three entries and the
    // middle one is empty.
    pages.resize(std::max(pages.size(), static_cast<size_t>(number)));
    pages[static_cast<size_t>(number - 1)] = TextOf(page, "text");
  }
  co_return pages;
}

// One document that a search looks through.
struct Place {
  // Chapter and kb stay empty for a document that was named to the search directly.
  std::string reference, chapter, kb;
  bool titlesOnly = false;
};

// None if it can't be had: that holds up nobody.
Task<DocPages::View> TryLoad(std::string reference, std::string language, DocPages::Depth depth) {
  try {
    co_return co_await DocPages::Load(reference, language, depth);
  } catch (const std::exception& error) {
    Log::Warning("[Docs] " + reference + " could not be read: " + error.what());
  }
  co_return nullptr;
}

}  // namespace

void SceneDocs::OnCreate() { QueltHiddenRecord::On(*this); }

// ---- the creator's own

QueltDocs::Store& QueltDocs::Library() {
  // Made at the first call. The store gets Header and NameAsCopy as functions, so changing either
  // changes what it does with documents.
  if (!state->store) state->store = Make<Store>(DocDef::Kind, &Header, &NameAsCopy);
  return *state->store;
}

LibraryHeader QueltDocs::Header(const DocDef& document) {
  LibraryHeader header{.title = document.title, .sub = document.kind, .tags = document.keywords};
  for (const DocChapter& chapter : document.chapters) {
    // What the chapters refer to is listed as used, which is how a knowledge base is tied to its
    // documents.
    for (const std::string& reference : chapter.docs)
      header.uses.push_back(QueltLibraryUsage::Item(DocDef::Kind, DocRef::SheetId(reference)));
  }
  return header;
}

void QueltDocs::NameAsCopy(DocDef& document) {
  // The loop runs over a copy of the title because its body writes into the original. Each
  // language gets its own wording of "copy of".
  for (const auto& [language, title] : LocText(document.title).ByLanguage)
    document.title.Set(language, QueltLoc::GetIn(language, "docs.copyOf", {title}));
}

Task<QueltDocs::Store::Made> QueltDocs::Duplicate(DocDef document) {
  // Without an id and with version 0 it goes to the store as a new document, not as a change to
  // the one it came from.
  document.id.clear();
  document.version = 0;
  NameAsCopy(document);
  return Library().Create(std::move(document));
}

// ---- PDFs

Task<std::optional<std::vector<QueltDocs::Pdf>>> QueltDocs::Pdfs() {
  std::vector<Pdf> pdfs;
  bool more = true;
  // At 200 files a page this ends after 10000, even if the server goes on saying there is more.
  for (int page = 1; more && page <= 50; ++page) {
    const QueltCreatorApi::Reply reply =
        co_await QueltCreatorApi::Insist("libraries?type=PDF&limit=200&page=" + std::to_string(page));
    // One failed page gives up the whole list, so a caller can tell "couldn't be read" from "has
    // none". Names learnt up to then remain known.
    if (!reply.ok) co_return std::nullopt;
    for (const Json& file : reply.data) {
      Pdf pdf{IntOf(file, "id"), TextOf(file, "titre"), TextOf(file, "fichier")};
      if (pdf.id < 1) continue;
      if (pdf.title.empty()) {
        // "files/Plan.v2.pdf" becomes "Plan.v2". Without a slash, npos + 1 is 0 and the whole name
        // is taken; without a dot nothing is cut off.
        const std::string name = pdf.file.substr(pdf.file.rfind('/') + 1);
        pdf.title = name.empty() ? "PDF" : name.substr(0, name.rfind('.'));
      }
      NamePdf(pdf.id, pdf.title);
      pdfs.push_back(std::move(pdf));
    }
    more = FlagOf(PartOf(reply.body, "pagination"), "hasNext");
  }
  co_return pdfs;
}

std::string QueltDocs::PdfName(int id) {
  // Never asks the server: an unknown PDF gets a general name with its number.
  auto known = state->pdfNames.find(id);
  return known == state->pdfNames.end() ? QueltLoc::Get("docs.pdf.named", {static_cast<int64_t>(id)}) : known->second;
}

void QueltDocs::NamePdf(int id, const std::string& name) {
  // An empty name is ignored, so it can't replace one that is known.
  if (id > 0 && !name.empty()) state->pdfNames[id] = name;
}

Task<std::vector<std::string>> QueltDocs::PdfText(int id) {
  if (id < 1) co_return {};
  Task<std::vector<std::string>>& known = state->pdfText[id];
  // A task that is running or done is used again; a failed one is replaced, so a lost connection
  // isn't remembered.
  if (!known || known.Failed()) known = FetchText(id);
  // Held as a copy, because another caller may put a new task into the map during the wait.
  const Task<std::vector<std::string>> coming = known;
  co_return co_await coming;
}

// ---- names

std::string QueltDocs::NameOf(const std::string& reference) {
  // Answers at once with what is known by now. NameOfAsync is for callers who can wait for the
  // real name.
  if (DocRef::IsPdf(reference)) return PdfName(DocRef::PdfId(reference));
  const std::string id = DocRef::SheetId(reference);
  return id.empty() ? QueltLoc::Get("docs.sheet.untitled") : Library().NameOf(id);
}

Task<std::string> QueltDocs::NameOfAsync(std::string reference) {
  if (DocRef::IsSheet(reference)) {
    const Store::Typed document = co_await Library().Resolve(DocRef::SheetId(reference));
    co_return document ? document->Name() : QueltLoc::Get("docs.sheet.untitled");
  }
  if (DocRef::IsPdf(reference) && !state->pdfNames.contains(DocRef::PdfId(reference))) {
    // Loads no deeper than Pages, since just the title is wanted. If that fails, NameOf gives the
    // general name.
    if (auto view = co_await TryLoad(reference, QueltLoc::Language(), DocPages::Pages)) co_return view->title;
  }
  co_return NameOf(reference);
}

// ---- given to players

std::vector<std::string> QueltDocs::Given(const RoomPlayer* player) {
  // No player means oneself, which is what GiveHere relies on.
  const std::string_view kept = QueltCreatorNet::Info(player ? player : QueltCreatorNet::Me(), GivenKey);
  return kept.empty() ? std::vector<std::string>() : Record::Read<std::vector<std::string>>(kept).OrDefault();
}

namespace {
Task<> SayGiven(std::string reference) {
  // The name may have to be loaded first, so the notice can appear some time after the document
  // was given.
  const std::string name = co_await QueltDocs::NameOfAsync(reference);
  UI::PlayNotice::ShowIcon(QueltLoc::Get("docs.given.toast", {name}), "description");
}
}  // namespace

void QueltDocs::GiveHere(const std::string& reference, bool notice) {
  std::vector<std::string> given = Given();
  // A document is given once. A second time nothing is written, recorded or announced, so callers
  // needn't check.
  if (reference.empty() || std::ranges::find(given, reference) != given.end()) return;
  given.push_back(reference);
  QueltCreatorNet::SetInfo(QueltCreatorNet::Me(), GivenKey, Record::Write(given));
  QueltSessions::Record({.sys = "docs", .type = "given", .ref = reference});
  if (notice) SayGiven(reference).Forget();
}

namespace {
template <class T>
void Tell(const char* notice, const T& message, const std::vector<RoomPlayer*>& people) {
  // An empty list doesn't mean nobody: the notice then goes out without any choice of people.
  if (people.empty())
    QueltCreatorNet::Notice(notice, message);
  else
    QueltCreatorNet::Notice(notice, message, people);
}
}  // namespace

void QueltDocs::Give(const std::string& reference, const ForPeople::People& people) {
  ForPeople::Tell(GiveNotice, reference, reference, people);
}
void QueltDocs::Open(const std::string& reference, int page, const std::vector<RoomPlayer*>& people) {
  Tell(OpenNotice, OpenedPage{reference, page}, people);
}
// The text carries no meaning; the handler in Boot doesn't take it.
void QueltDocs::CloseReader(const std::vector<RoomPlayer*>& people) { Tell(CloseNotice, std::string("1"), people); }

// ---- knowledge

std::vector<std::string> QueltDocs::SceneKnowledge() {
  std::vector<std::string> bases;
  for (const SceneDocs* scene : QueltRecords::All<SceneDocs>(SceneDocsBlock::Block)) {
    for (const std::string& id : scene->block().kbs) {
      // A base named by several records is listed once, at the place where it came first.
      if (std::ranges::find(bases, id) == bases.end()) bases.push_back(id);
    }
  }
  return bases;
}

Task<std::vector<QueltDocs::Hit>> QueltDocs::Search(std::string text,
                                                    std::optional<std::vector<std::string>> knowledgeBases,
                                                    std::vector<std::string> alsoDocs) {
  std::vector<Hit> hits;
  const std::string needle = Text::Trim(text), language = QueltLoc::Language();
  // Tells the listeners of RaiseSearch where was searched: "scene", or the ids as in "a,b".
  const std::string where = knowledgeBases ? Text::Join(*knowledgeBases, ",") : "scene";
  // Too short a text ends here, before RaiseSearch, so it isn't reported as a search.
  if (Text::Length(needle) < ShortestSearch) co_return hits;
  std::vector<Place> places;
  const std::vector<std::string> bases = knowledgeBases ? *knowledgeBases : SceneKnowledge();
  for (const std::string& id : bases) {
    const Store::Typed base = co_await Library().Resolve(id);
    // A base that can't be resolved is left out, and the search goes on with the others.
    if (!base) continue;
    for (const DocChapter& chapter : base->chapters) {
      for (const std::string& reference : chapter.docs)
        places.push_back({reference, chapter.name.Get(language), id, base->search == "titles"});
    }
  }
  for (std::string& reference : alsoDocs) {
    // Since places grows along the way, this also leaves out a document named twice in alsoDocs.
    if (std::ranges::find(places, reference, &Place::reference) == places.end())
      places.push_back({std::move(reference), "", "", false});
  }
  // The text goes through the same Key as the titles and keywords, so that both sides compare in
  // the same form.
  const std::string key = SearchText::Key(needle);
  const auto found = [&](const std::string& words) { return SearchText::Holds(SearchText::Key(words), key); };
  for (const Place& place : places) {
    // Where titles are enough, the words aren't loaded.
    const DocPages::View view =
        co_await TryLoad(place.reference, language, place.titlesOnly ? DocPages::Pages : DocPages::Words);
    if (!view) continue;
    Hit hit{.reference = place.reference, .title = view->title, .chapter = place.chapter, .kb = place.kb};
    std::set<int> pages;  // of this document that are among the hits, whichever base lists it
    for (const Hit& one : hits) {
      if (one.reference == place.reference) pages.insert(one.page);
    }
    // A match in title or keywords counts as page 1, so a section there won't give a second hit.
    if (found(view->title) || std::ranges::any_of(view->keywords, found)) {
      hit.snippet = view->sections.empty() ? "" : view->sections[0].Snippet(needle);
      hits.push_back(hit);
      pages.insert(1);
    }
    if (place.titlesOnly) continue;
    for (const DocSection& section : view->sections) {
      // The page is noted only if the words match, as the second test isn't reached otherwise. If
      // the title matched and sections on pages 1, 3 and 3 do too, just page 3 is added, with its
      // first matching section.
      if (!SearchText::Holds(section.key, key) || !pages.insert(section.page).second) continue;
      hit.page = section.page;
      hit.section = section.title;
      hit.snippet = section.Snippet(needle);
      hits.push_back(hit);
    }
  }
  // Reported even when nothing was found. The number counts hits, and one document can have
  // several.
  RaiseSearch(where, needle, static_cast<int>(hits.size()));
  co_return hits;
}

void QueltDocs::Boot() {
  Library().Listen();
  DocPages::Boot();
  // People who were away when they got a document find it when they are back.
  QueltCreatorNet::KeepUntilHeard(GiveNotice);
  // The last function decides whose notice is accepted, here by asking ByScript for "docs_give";
  // opening and closing have their own names.
  QueltCreatorNet::OnNotice(
      GiveNotice, [](RoomPlayer*, const std::string& reference) { GiveHere(reference, true); },
      [](const RoomPlayer* by) { return QueltPlayers::ByScript(by, {"docs_give"}); });
  QueltCreatorNet::OnNotice(
      OpenNotice, [](RoomPlayer*, const OpenedPage& document) { DocReader::Open(document.d, document.p.value_or(1)); },
      [](const RoomPlayer* by) { return QueltPlayers::ByScript(by, {"docs_open"}); });
  QueltCreatorNet::OnNotice(
      CloseNotice, [](RoomPlayer*) { DocReader::Close(); },
      [](const RoomPlayer* by) { return QueltPlayers::ByScript(by, {"docs_close"}); });
  QueltSessions::DescribePlayer->Listen(Action<RoomPlayer*, Json&>([](RoomPlayer* player, Json& state) {
    // A player without documents gets no entry at all, rather than an empty list.
    if (const std::vector<std::string> given = Given(player); !given.empty()) state["docsGiven"] = given;
  }));
  BootReading();
}

}  // namespace Quelt::Creator
