/*
 * Turns documents into what the backend takes and back, with the functions a kind supplies for
 * reading, writing and its header. Fields that this program doesn't know are kept in newer by
 * ReadItem and put back by Tree, so they survive a save.
 */
#include "app/making/documents/LibrarySort.h"

#include "app/backend/session/PersonMemory.h"
#include "base/data/Merge.h"

namespace Quelt::Creator {

namespace {

// Keeps the first of equal texts in their order and drops empty ones: a, b, a becomes a, b.
Json Distinct(const std::vector<std::string>& texts) {
  Json list = Json::array();
  for (const std::string& text : texts) {
    if (!text.empty() && std::ranges::find(list, Json(text)) == list.end()) list.push_back(text);
  }
  return list;
}

Json OrNull(const std::optional<std::string>& text) { return text ? Json(*text) : Json(); }

Task<QueltCreatorApi::Reply> Post(std::string kind, std::string body, std::string key, LibrarySort::Draft document) {
  QueltCreatorApi::Reply reply =
      co_await QueltCreatorApi::Insist("Library/create/" + kind, std::move(body), std::move(key));
  std::string id = TextOf(reply.data, "id");
  // An answer without an id counts as failed, and the document is filled in only if it has one.
  reply.ok = reply.ok && !id.empty();
  if (reply.ok) {
    document->id = std::move(id);
    document->version = IntOf(reply.data, "version", 1);
  }
  co_return reply;
}

}  // namespace

std::string LibrarySort::Body(const ILibraryDoc& document, const std::string& content, int baseVersion) const {
  const LibraryHeader about = header(document);
  Json title = Json::object();
  for (const auto& [language, text] : about.title.ByLanguage) title[language] = text;
  const Json rest{{"title", std::move(title)},
                  {"sub", OrNull(about.sub)},
                  {"tags", Distinct(about.tags)},
                  {"thumb", OrNull(about.thumb)},
                  {"uses", Distinct(about.uses)}};
  // The content is large, and written already.
  std::string body = baseVersion > 0 ? "{\"baseVersion\":" + std::to_string(baseVersion) + "," : "{";
  // The header's own opening brace is cut off, as the body has one already:
  // {"baseVersion":4,"content":...,"sub":... and so on. The content must therefore be finished
  // JSON.
  return body + "\"content\":" + content + "," + WriteJson(rest).substr(1);
}

Json LibrarySort::Tree(const ILibraryDoc& document) const {
  Json tree = write(document);
  if (document.newer) Merge::KeepUnknown(tree, document.newer->known, document.newer->read);
  return tree;
}

Reading<LibrarySort::Draft> LibrarySort::ReadItem(const Json& item) const {
  const Json& content = PartOf(item, "content");
  if (!content.is_object()) return Reading<Draft>::Failed("it has no content");
  Reading<Draft> document = read(content);
  if (!document) return document;
  // Writing the document just read shows what this program understands of it. Whatever the merge
  // adds to that came from a newer one, and only then is newer set.
  const Json known = write(**document);
  Json all = known;
  Merge::KeepUnknown(all, known, content);
  if (all != known) (*document)->newer = std::make_shared<ILibraryDoc::Origin>(known, content);
  (*document)->id = TextOf(item, "id", (*document)->id);
  (*document)->version = IntOf(item, "version", (*document)->version);
  return document;
}

Task<QueltCreatorApi::Reply> LibrarySort::Create(Draft document, std::string key) const {
  return Post(kind, Body(*document, Content(*document)), std::move(key), std::move(document));
}

std::string LibrarySort::Who() { return PersonMemory::Who(); }

// Neither dots, slashes nor @ pass, and neither does an empty id or one of 100 characters.
bool LibrarySort::IsPlain(std::string_view id) {
  return !id.empty() && id.size() < 100 &&
         std::ranges::all_of(
             id,
             [](char c) {
               return (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z') || (c >= '0' && c <= '9') || c == '_' ||
                      c == '-';
             });
}

}  // namespace Quelt::Creator
