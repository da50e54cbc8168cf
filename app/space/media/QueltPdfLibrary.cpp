/*
 * Finds the pages of a document and loads their pictures, with the run's state as the shared
 * memory. A question goes through Pages: a known list is handed over at once, otherwise the caller
 * waits in a queue and the first one in it starts Ask. Ask stores a list that has pages, then
 * tells everybody in the queue. A failure is told as an empty list and not stored, so a later
 * question goes to the backend again.
 */
#include "app/space/media/QueltPdfLibrary.h"

#include <map>

#include "app/backend/client/ApiConnection.h"
#include "app/backend/client/QueltCreatorApi.h"
#include "app/interface/kit/QueltLoc.h"
#include "app/space/elements/QueltElementProps.h"
#include "base/Numbers.h"
#include "engine/interface/graphics/Image.h"
#include "engine/scene/Scene.h"
#include "engine/scene/Waits.h"

namespace {

struct Question {
  int Id = 0;
  FIELDS(Id)
};
struct PdfAnswer {
  std::vector<QueltPdfPage> pages;
  std::optional<std::string> title;
  FIELDS(pages, title)
};

struct State {
  std::map<int, QueltPdfLibrary::PageList> known;
  // An entry stands here while a request for that document is under way, and its presence keeps a
  // second request from starting.
  std::map<int, std::vector<Action<const QueltPdfLibrary::PageList&>>> asking;
  std::map<int, std::string> titles;
};
PerRun<State> state;

ApiConnection* Backend() { return ApiConnection::Instance.Get(); }

}  // namespace

// The number in the properties wins, and the record's own id is used only without one. With no
// number there, an Id of "42" gives 42, while a missing or negative one gives 0.
int QueltPdfLibrary::DocOf(const TPDocument& record) {
  int doc = QueltElementProps::Read(record.properties).doc;
  return doc > 0 ? doc : std::max(Numbers::ParseInt(record.Id.value_or("")).value_or(0), 0);
}

std::string QueltPdfLibrary::Carrying(const TPDocument& record, std::string_view asked) {
  QueltElementProps props = QueltElementProps::Read(asked);
  // Everything else asked for is kept. A record without a document leaves the number that was
  // asked for.
  if (int doc = DocOf(record); doc > 0) props.doc = doc;
  return props.Write();
}

std::string QueltPdfLibrary::TitleOf(int doc) {
  auto found = state->titles.find(doc);
  return found == state->titles.end() ? "" : found->second;
}

// ---- which pages there are

QueltPdfLibrary::PageList QueltPdfLibrary::Sorted(PageList pages) {
  // Pages without an address go first, so the size of the list is the number of pages that can be
  // fetched. Pages with the same index keep the order in which they came.
  std::erase_if(pages, [](const QueltPdfPage& page) { return page.url.empty(); });
  std::ranges::stable_sort(pages, {}, &QueltPdfPage::index);
  return pages;
}

// The pointer leads into the stored map, so it must not be kept across Forget.
const QueltPdfLibrary::PageList* QueltPdfLibrary::TryKnown(int doc) {
  auto found = state->known.find(doc);
  return found == state->known.end() ? nullptr : &found->second;
}

void QueltPdfLibrary::Remember(int doc, const PageList& pages) {
  // An empty list is not stored, because Pages would then answer with it and never ask the
  // backend.
  if (doc > 0 && !pages.empty()) state->known[doc] = Sorted(pages);
}

void QueltPdfLibrary::Forget() { state.Get() = {}; }

void QueltPdfLibrary::Pages(int doc, Action<const PageList&> done) {
  // The callback gets a copy, since it may itself call Remember or Forget and change the stored
  // list.
  if (const PageList* known = TryKnown(doc)) return done(PageList(*known));
  if (doc <= 0 || !Backend()) return done({});
  // Only the call that makes the entry starts a request. The callback is queued before that, so
  // even an immediate answer reaches it.
  auto [waiting, fresh] = state->asking.try_emplace(doc);
  waiting->second.push_back(std::move(done));
  if (fresh) Ask(doc).Forget();
}

Task<> QueltPdfLibrary::Ask(int doc) {
  PageList pages;
  // At most two tries, two seconds apart. A status from 1 to 499, such as 404, ends the loop at
  // once; 0 or 503 leads to the second try.
  for (bool again : {false, true}) {
    if (again) co_await RealSeconds(2);
    const QueltCreatorApi::Answer answer =
        co_await QueltCreatorApi::Ask(Route, Record::Write(Question{doc}), {}, WaitSeconds);
    // An answer without an error ends the tries even if its body can't be read; the list then
    // stays empty.
    if (answer->error.empty()) {
      Reading<PdfAnswer> read = Record::Read<PdfAnswer>(answer->body);
      if (read) pages = Sorted(read->pages);
      if (read && !read->title.value_or("").empty()) state->titles[doc] = *read->title;
      break;
    }
    Log::Warning("[PDF] Pages of document " + std::to_string(doc) +
                 " could not be fetched: " + std::to_string(answer->status) + " " + answer->error);
    if (answer->status > 0 && answer->status < 500) break;
  }
  if (!pages.empty()) state->known[doc] = pages;
  // The queue is taken out before anybody is told, so a callback that asks for the same document
  // again can't change the list being walked. After Forget there may be no queue left.
  auto waiting = state->asking.extract(doc);
  if (waiting.empty()) co_return;
  for (const auto& done : waiting.mapped()) {
    // Caught one by one, so that a callback that throws doesn't keep the others from hearing.
    try {
      done(pages);
    } catch (...) {
      LogEscaped("Pages of a document", std::current_exception());
    }
  }
}

// ---- what is on them

void QueltPdfLibrary::Picture(const std::string& url, Action<const Own<Sprite>&> done) {
  if (url.empty() || !Backend()) return done(nullptr);
  // The loader fills an Image, so a hidden one is made just for this load and destroyed in the
  // callback.
  Node& holder = Scenes::Kept().top().AddHiddenChild("QueltPdfPageLoad");
  Image& image = holder.Add<Image>();
  Backend()->getCachedImage(url, &image, nullptr, {&image, [&image, done = std::move(done)] {
                                                     // Held here before the node and its image go, so
                                                     // that the picture outlives them.
                                                     Own<Sprite> picture = image.sprite();
                                                     if (Backend() && picture == Backend()->defaultImage)
                                                       picture = nullptr;
                                                     Destroy(image.node());
                                                     done(picture);
                                                   }});
}

std::string QueltPdfLibrary::Sharper(const std::string& url) {
  // "a/page-3.jpg" becomes "a/page-3-sharp.jpg". An address that is sharp already, ends in
  // something else or has anything after ".jpg" gives an empty string.
  const size_t name = url.rfind("/page-"), end = url.rfind(".jpg");
  const bool known =
      name != url.npos && end != url.npos && end > name && end + 4 == url.size() && !url.ends_with("-sharp.jpg");
  return known ? url.substr(0, end) + "-sharp.jpg" : "";
}

void QueltPdfLibrary::Cover(int doc, Image& target, Action<bool> done) {
  Pages(doc, {&target, [&target, done = std::move(done)](const PageList& pages) {
                if (pages.empty() || !Backend()) return done(false);
                Backend()->getCachedImage(pages[0].url, &target, nullptr,
                                          {&target, [&target, done] {
                                             // The backend's default image in the target counts as
                                             // a failure, as in Picture.
                                             done(target.sprite() && target.sprite() != Backend()->defaultImage);
                                           }});
              }});
}

std::string QueltPdfLibrary::Saying(int page, int count) {
  return Quelt::UI::QueltLoc::Get("pdf.pageOf", {static_cast<int64_t>(page), static_cast<int64_t>(count)});
}
