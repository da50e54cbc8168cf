/*
 * Finds content by key in an ordered list of catalogues and runs loads and downloads as tasks.
 * Begin hands out a Content at once; its Await later fills in the object or the problem and then
 * completes the task that callers wait on. Needed, Missing, BytesToDownload and Download go
 * through Parts, which asks the catalogue of a key for its bundles and drops repeats. The
 * catalogues and the references to held content are kept per run.
 */
#include "engine/bundles/Contents.h"

#include <algorithm>

#include "base/PerRun.h"
#include "engine/bundles/LocalCatalogue.h"

namespace {

// The local catalogue is there from the start and Add appends, so it is asked first and wins where
// two have the same key.
struct List {
  std::vector<Own<Catalogue>> all{Make<LocalCatalogue>()};
};
PerRun<List> catalogues;
// Refs keep nothing alive: an entry turns empty once the last holder lets go.
PerRun<std::vector<Ref<Content>>> held;

std::string Reason(const std::exception_ptr& error) {
  try {
    std::rethrow_exception(error);
  } catch (const std::exception& reason) {
    return reason.what();
  } catch (...) {
    return "it failed";
  }
}

Own<Catalogue> CatalogueOf(std::string_view key) {
  for (const Own<Catalogue>& catalogue : catalogues->all) {
    if (catalogue->Has(key)) return catalogue;
  }
  return nullptr;
}

}  // namespace

Task<> Content::Await(Task<Own<Object>> load) {
  try {
    object_ = co_await load;
    // No exception came, but no object either: the catalogue has the key, not as the type asked
    // for.
    if (!object_) problem = "it is of another sort, or unusable";
  } catch (...) {
    problem = Reason(std::current_exception());
  }
  // Reached after a failure too, so whoever waits goes on and has to look at the problem.
  done_.Complete();
}

Own<Content> Contents::Begin(std::string key, const std::type_info& type) {
  auto content = Make<Content>(key);
  // Entries of released content are dropped at every new load, or the list would grow without end.
  std::erase_if(*held, [](const Ref<Content>& one) { return !one; });
  held->emplace_back(content);
  if (Own<Catalogue> catalogue = CatalogueOf(key)) {
    // The key is given away here; the content and the search for the catalogue have used it
    // before.
    content->Await(catalogue->Load(std::move(key), &type)).Forget();
  } else {
    content->problem = "there is no such content";
    content->done_.Complete();
  }
  return content;
}

std::vector<std::string> Contents::Held() {
  std::vector<std::string> keys;
  for (const Ref<Content>& content : *held) {
    if (content && content->object_) keys.push_back(content->key);
  }
  return keys;
}

bool Contents::Has(std::string_view keyOrLabel) { return CatalogueOf(keyOrLabel) || !Labelled(keyOrLabel).empty(); }

std::vector<std::string> Contents::Labelled(std::string_view label) {
  std::vector<std::string> keys;
  for (const Own<Catalogue>& catalogue : catalogues->all) {
    for (std::string& key : catalogue->Labelled(label)) keys.push_back(std::move(key));
  }
  return keys;
}

std::vector<ContentDownload::Part> Contents::Parts(const std::vector<std::string>& keys, Which which) {
  std::vector<ContentDownload::Part> parts;
  for (const std::string& key : keys) {
    Own<Catalogue> catalogue = CatalogueOf(key);
    if (!catalogue) continue;
    for (Catalogue::Bundle& bundle : (catalogue.Get()->*which)(key)) {
      // Names alone decide: if two keys both need bundle "x" of 50 bytes, the second is dropped
      // and 50 count, not 100.
      bool known =
          std::any_of(parts.begin(), parts.end(), [&](const auto& part) { return part.bundle.name == bundle.name; });
      if (!known) parts.push_back({catalogue, std::move(bundle)});
    }
  }
  return parts;
}

std::vector<Catalogue::Bundle> Contents::Needed(const std::vector<std::string>& keys) {
  std::vector<Catalogue::Bundle> bundles;
  for (auto& part : Parts(keys, &Catalogue::Needed)) bundles.push_back(std::move(part.bundle));
  return bundles;
}

std::vector<Catalogue::Bundle> Contents::Missing(const std::vector<std::string>& keys) {
  std::vector<Catalogue::Bundle> bundles;
  for (auto& part : Parts(keys, &Catalogue::Missing)) bundles.push_back(std::move(part.bundle));
  return bundles;
}

int64_t Contents::BytesToDownload(const std::vector<std::string>& keys) {
  int64_t bytes = 0;
  for (const auto& part : Parts(keys, &Catalogue::Missing)) bytes += part.bundle.bytes;
  return bytes;
}

Own<ContentDownload> Contents::Download(const std::vector<std::string>& keys) {
  auto download = Make<ContentDownload>();
  try {
    // What Missing throws is kept as the download's problem, with its task done, and does not
    // reach the caller.
    std::vector<ContentDownload::Part> parts = Parts(keys, &Catalogue::Missing);
    for (const auto& part : parts) download->total += part.bundle.bytes;
    download->Run(std::move(parts)).Forget();
  } catch (...) {
    download->problem = Reason(std::current_exception());
    download->done_.Complete();
  }
  return download;
}

Task<> ContentDownload::Run(std::vector<Part> parts) {
  try {
    for (const Part& part : parts) {
      int64_t after = bytes + part.bundle.bytes;
      co_await part.from->Download(part.bundle, {this, [this](int64_t came) { bytes += came; }}, stop_.token());
      // Sets the count right whatever was reported: with 100 before and a bundle of 50, it is 150
      // even if the reports came to 40.
      bytes = after;
    }
  } catch (...) {
    problem = Reason(std::current_exception());
  }
  done_.Complete();
}

void Contents::Add(Own<Catalogue> catalogue) { catalogues->all.push_back(std::move(catalogue)); }

void Contents::Remove(const Catalogue& catalogue) {
  std::erase_if(catalogues->all, [&](const Own<Catalogue>& one) { return one == &catalogue; });
}

bool Contents::KnowWhatIsHere() {
  return std::all_of(catalogues->all.begin(), catalogues->all.end(),
                     [](const auto& catalogue) { return catalogue->KnowsWhatIsHere(); });
}
