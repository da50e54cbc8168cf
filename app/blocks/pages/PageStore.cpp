/*
 * Turns calls about pages into backend requests, and each answer into a Reading that holds the
 * result or says why there is none. Members that this program's types don't know are noted by id
 * while answers are read, and Save puts them back into the JSON that it sends. Why puts a refusal
 * into one line of text, code and current version included, and IsVersionConflict and
 * ExtractCurrentVersion work from such text. List parses on a worker with a table of its own and
 * merges that into the shared one after the wait.
 */
#include "app/blocks/pages/PageStore.h"

#include "app/backend/client/ApiRequest.h"
#include "app/backend/client/QueltCreatorApi.h"
#include "base/Numbers.h"
#include "base/PerRun.h"
#include "base/Text.h"
#include "base/Workers.h"
#include "rooms/web/UrlPart.h"

namespace {

using Page = Reading<UnifiedPageDocument>;
// Why writes this mark and ExtractCurrentVersion searches for it, so the two have to share it.
constexpr std::string_view VersionMark = "currentVersion=";

// Empty until Use puts a store in or Current makes the backend's.
PerRun<std::shared_ptr<IPageStore>> current;

// What newer programs have written into pages, by the guid of its block, or the id of the page. This one doesn't know
// it, and writes it back with the rest.
using Newer = std::map<std::string, Json>;
PerRun<Newer> newer;

// Record gives the names that T knows, collected once for each T. A block with guid "a" and a
// member "glow" that T lacks becomes noted["a"]["glow"]. Without an id nothing is noted, as
// nothing could find it again.
template <class T>
void NoteNewer(Newer& noted, const std::string& id, const Json& from) {
  static const std::vector<std::string> known = Record::Names<T>();
  for (const auto& [name, value] : from.items()) {
    if (!id.empty() && std::ranges::find(known, name) == known.end()) noted[id][name] = value;
  }
}

// Goes through the whole tree, since blocks can lie inside others at any depth. An object counts
// as a block if it has both guid and type; other objects and arrays are just searched further.
void NoteNewerBlocks(Newer& noted, const Json& in) {
  if (in.is_object() && in.contains("guid") && in.contains("type"))
    NoteNewer<UnifiedBlock>(noted, TextOf(in, "guid"), in);
  if (!in.is_structured()) return;
  for (const Json& part : in) NoteNewerBlocks(noted, part);
}

// In any of the forms that backends send.
void NoteNewerPages(Newer& noted, const Json& in) {
  // A page may come as text with JSON in it. The parsed tree has to live in a local of its own,
  // because page below is a reference into it.
  const Json whole = in.is_string() ? ReadJson(in.get_ref<const std::string&>()).OrDefault() : Json();
  const Json& page = in.is_string() ? whole : in;
  if (page.is_object() && page.contains("roots")) {
    // What else stands in a row is the backend's.
    if (!page.contains("page_id")) NoteNewer<UnifiedPageDocument>(noted, TextOf(page, "pageId"), page);
    return NoteNewerBlocks(noted, page["roots"]);
  }
  if (!in.is_structured()) return;
  for (const Json& part : in) {
    // In a row with scenario_json every text is tried as a page. Those that hold no object with
    // roots, such as a name, lead to nothing.
    if (part.is_structured() || (part.is_string() && in.contains("scenario_json"))) NoteNewerPages(noted, part);
  }
}

// What the page itself says wins: a noted member goes in where the tree has none of that name.
void AddMissing(Json& to, const std::string& id) {
  const auto found = newer->find(id);
  if (id.empty() || found == newer->end()) return;
  for (const auto& [name, value] : found->second.items()) {
    if (!to.contains(name)) to[name] = value;
  }
}

void AddNewerToBlocks(Json& in) {
  if (in.is_object()) AddMissing(in, TextOf(in, "guid"));
  if (!in.is_structured()) return;
  for (Json& part : in) AddNewerToBlocks(part);
}

// The noted members have no place in UnifiedPageDocument, so they are added to its tree just
// before it is written. The page's own go by its id, those of its blocks by their guids, all from
// the same table.
std::string WithNewer(const UnifiedPageDocument& page) {
  Json tree = Record::ToTree(page);
  if (!newer->empty()) {
    AddMissing(tree, page.PageId);
    AddNewerToBlocks(tree["roots"]);
  }
  return WriteJson(tree);
}

// The first of two names by which backends call a member.
std::string Either(const Json& row, std::string_view name, std::string_view other) {
  return TextOf(row, name, TextOf(row, other));
}

// "409: somebody saved it  currentVersion=12"
std::string Why(const Json& envelope, int status, std::string_view otherwise) {
  // Without an error text the envelope's code and version are left out too, and the caller's words
  // stand alone.
  std::string error = TextOf(envelope, "error");
  if (error.empty()) return std::string(otherwise);
  // The envelope's own code goes before the HTTP status. Where neither is above 0, no number is
  // written.
  int code = IntOf(envelope, "code", status);
  if (code > 0) error = std::to_string(code) + ": " + error;
  const Json& version = PartOf(envelope, "currentVersion");
  if (!version.is_null()) error += "  " + std::string(VersionMark) + AsText(version).value_or("0");
  return error;
}

// A version that is missing, unreadable or not above 0 leaves the page's number as it was, and an
// empty date leaves the old date.
void TakeNews(UnifiedPageDocument& page, const Json& row) {
  if (auto version = AsWhole(PartOf(row, "version")); version.value_or(0) > 0) page.Version = *version;
  if (std::string updated = TextOf(row, "updated_at"); !updated.empty()) page.UpdatedAt = updated;
}

// A row of a list holds the page, or is it.
PageMetadata Row(const Json& row) {
  PageMetadata page;
  page.PageId = Either(row, "page_id", "pageId");
  page.PageName = Either(row, "page_name", "pageName");
  if (page.PageName.empty()) page.PageName = page.PageId;
  page.UpdatedAt = Either(row, "updated_at", "updatedAt");
  const Json& document = PartOf(row, "scenario_json");
  // A row without scenario_json that has roots is itself the page. Otherwise the document may be
  // text or a tree, and both are read.
  const Json& whole = document.is_null() && row.contains("roots") ? row : document;
  auto read = whole.is_string() ? UnifiedPageDocument::Read(whole.get_ref<const std::string&>())
                                : UnifiedPageDocument::FromTree(whole);
  if (whole.is_null()) return page;
  if (!read) {
    Log::Warning("[ApiPageStore] Page '" + page.PageName + "' can't be read: " + read.why);
    // The row stays in the list with its id and name, but with version 0 and no document.
    return page;
  }
  page.Version = read->Version;
  page.Document = std::move(*read);
  return page;
}

}  // namespace

// The reference is into the store held in current, so it should be asked for anew after Use has
// put in another.
IPageStore& IPageStore::Current() {
  if (!*current) current = std::make_shared<ApiPageStore>();
  return **current;
}

// With null, the next call of Current makes the backend's store again.
void IPageStore::Use(std::shared_ptr<IPageStore> store) { current = std::move(store); }

// The ids are taken by value, since the coroutine goes on after its caller's arguments may be
// gone.
Task<Page> ApiPageStore::Load(std::string sceneId, std::string pageId) {
  if (sceneId.empty()) co_return Page::Failed("sceneId is required");
  if (pageId.empty()) co_return Page::Failed("name is required");
  std::string route = std::string(Base) + "/" + UrlPart(sceneId) + "?pageId=" + UrlPart(pageId);
  auto envelope = co_await QueltCreatorApi::Get<Json>(route);
  if (!envelope) co_return Page::Failed(envelope.why);
  if (!envelope->is_object()) co_return Page::Failed("empty response");
  if (!FlagOf(*envelope, "success")) co_return Page::Failed(Why(*envelope, 0, "load failed"));
  const Json& data = PartOf(*envelope, "data");
  // The row lies under "data", or the envelope is the row. In the same way the page lies under
  // "scenario_json", or the row is the page.
  const Json& row = data.is_object() ? data : *envelope;
  const Json& document = PartOf(row, "scenario_json");
  Page page = UnifiedPageDocument::FromTree(document.is_null() ? row : document);
  NoteNewerPages(*newer, document.is_null() ? row : document);
  if (!page) co_return Page::Failed("Failed to parse page payload: " + page.why);
  // Comes last, so that the row's version and date win over those inside the document.
  TakeNews(*page, row);
  co_return page;
}

Task<Page> ApiPageStore::Save(std::string sceneId, UnifiedPageDocument page) {
  if (sceneId.empty()) co_return Page::Failed("sceneId is required");
  if (page.PageId.empty()) co_return Page::Failed("name is required");
  UnifiedPageDocument sent = page;
  // A page that was never saved has version 0 and goes out as 1; version 5 goes out as 5. The
  // caller gets page back, not this copy, with the version that the answer names.
  sent.Version = std::max<int64_t>(page.Version, 1);
  auto answer = co_await QueltCreatorApi::Ask(std::string(Base), WithNewer(sent));
  Json envelope = ReadJson(answer->body).OrDefault();
  bool good = answer->status >= 200 && answer->status < 300 && answer->error.empty();
  if (good && FlagOf(envelope, "success")) {
    TakeNews(page, envelope);
    co_return std::move(page);
  }
  if (good && !envelope.is_object()) co_return Page::Failed("empty response");
  // These words count if the envelope brings no error text: status 500 with nothing else gives
  // "500: save failed". If it does bring one, Why builds the line from that.
  std::string why = answer->error.empty() ? "save failed" : answer->error;
  if (answer->status > 0 && !good) why = std::to_string(answer->status) + ": " + why;
  co_return Page::Failed(Why(envelope, answer->status, why));
}

// Reading the pages of a large scene takes a while: that is done beside the main thread.
Task<Reading<std::vector<PageMetadata>>> ApiPageStore::List(std::string sceneId) {
  using Pages = Reading<std::vector<PageMetadata>>;
  if (sceneId.empty()) co_return Pages::Failed("sceneId is required");
  auto envelope = co_await QueltCreatorApi::Get<Json>(std::string(Base) + "/" + UrlPart(sceneId));
  if (!envelope) co_return Pages::Failed(envelope.why);
  if (!envelope->is_object()) co_return Pages::Failed("empty response");
  if (!FlagOf(*envelope, "success")) co_return Pages::Failed(Why(*envelope, 0, "list failed"));
  // Shared with the worker's function, so that both trees outlive whichever side ends first. The
  // worker leaves newer alone, and this coroutine merges after the wait.
  auto data = std::make_shared<Json>(PartOf(*envelope, "data"));
  auto noted = std::make_shared<Newer>();
  std::vector<PageMetadata> pages = co_await Workers::Run([data, noted] {
    NoteNewerPages(*noted, *data);
    return ApiPageStore::Pages(*data);
  });
  // Replaces everything noted under that id, while NoteNewer goes member by member. Ids that this
  // list didn't note keep what they had.
  for (auto& [id, members] : *noted) newer->insert_or_assign(id, std::move(members));
  co_return pages;
}

Task<Reading<bool>> ApiPageStore::Delete(std::string sceneId, std::string pageId) {
  if (sceneId.empty()) co_return Reading<bool>::Failed("sceneId is required");
  if (pageId.empty()) co_return Reading<bool>::Failed("pageId is required");
  std::string route = std::string(Base) + "/" + UrlPart(sceneId) + "?pageId=" + UrlPart(pageId);
  const auto answer = co_await QueltCreatorApi::Ask({.method = "DELETE", .route = route});
  const QueltCreatorApi::Reply reply = QueltCreatorApi::Read(*answer);
  if (reply.Lost()) co_return Reading<bool>::Failed(answer->error);
  // A page that the backend doesn't know counts as deleted. Any other refusal that did arrive
  // gives false, not a failure.
  co_return reply.ok || reply.status == 404;
}

// Takes an array under "scenarios", a bare array, a single row with page_id, or an object whose
// values are rows. Parts that aren't objects are passed over, and null gives an empty list.
std::vector<PageMetadata> ApiPageStore::Pages(const Json& data) {
  const Json& listed = PartOf(data, "scenarios");
  const Json& rows = listed.is_array() ? listed : data;
  std::vector<PageMetadata> pages;
  if (rows.is_object() && rows.contains("page_id")) {
    pages.push_back(Row(rows));
  } else if (rows.is_structured()) {  // a list, or an object by page
    for (const Json& row : rows) {
      if (row.is_object()) pages.push_back(Row(row));
    }
  }
  return pages;
}

// Goes by the text alone, so a reason that Why began with "409: " is found, and so is one that
// merely speaks of a conflict.
bool ApiPageStore::IsVersionConflict(std::string_view why) {
  return why.find("409") != std::string_view::npos || Text::ContainsIgnoringCase(why, "conflict") ||
         Text::ContainsIgnoringCase(why, "stale version");
}

int64_t ApiPageStore::ExtractCurrentVersion(std::string_view why) {
  size_t mark = why.find(VersionMark);
  if (mark == std::string_view::npos) return 0;
  // "409: stale  currentVersion=12" leaves "12", which gives 12. Whatever follows the digits is
  // cut off before the number is read.
  std::string rest = Text::Trim(why.substr(mark + VersionMark.size()));
  return Numbers::ParseLong(rest.substr(0, rest.find_first_not_of("0123456789"))).value_or(0);
}
