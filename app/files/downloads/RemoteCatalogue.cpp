/*
 * Turns a JSON list behind a link into a catalogue and serves its pieces by key. Fetch builds it,
 * Missing tells which files a key still lacks on this device, Download brings one file and checks
 * it, and Load opens it from the disk. PathOf names the stored file by its hash and so ties these
 * steps together. Load doesn't download anything, so what Missing names has to be there first. The
 * loader at the end keeps one catalogue as the current one and registers it with Contents.
 */
#include "app/files/downloads/RemoteCatalogue.h"

#include "app/backend/client/Online.h"
#include "app/files/downloads/Link.h"
#include "base/PerRun.h"
#include "base/Text.h"
#include "base/Workers.h"
#include "base/data/Files.h"
#include "base/data/Hash.h"
#include "engine/bundles/Contents.h"
#include "engine/bundles/Resources.h"
#include "engine/models/Model.h"
#include "engine/scene/Waits.h"
#include "rooms/web/WebRequest.h"

namespace {
struct List {
  std::vector<RemoteCatalogue::Piece> content;
  FIELDS(content)
};
constexpr int64_t LargestBundle = int64_t{1} << 30;

// 64 characters are the 32 bytes of a SHA-256 in hex. Capitals are refused, and so are slashes and
// dots, which matters because PathOf puts this text into a file name.
bool IsHash(std::string_view text) {
  return text.size() == 64 &&
         std::all_of(text.begin(), text.end(), [](char c) { return std::isdigit(c) || (c >= 'a' && c <= 'f'); });
}
}  // namespace

Task<Own<RemoteCatalogue>> RemoteCatalogue::Fetch(std::string link) {
  auto request = Make<WebRequest>("GET", Link::Normal(link));
  request->timeout = 20;
  co_await request->Send(Online::Way());
  std::string problem = request->error;
  // A failed request and an unreadable list both end at the warning below, with their reason in
  // `problem`.
  if (problem.empty()) {
    Reading<List> list = Record::Read<List>(request->body);
    problem = list.why;
    if (list) {
      auto catalogue = Make<RemoteCatalogue>();
      // Query and fragment go first, so that a slash in them isn't taken for the last one of the
      // path: "a/b/list.json?v=1/2" leaves "a/b/", the folder to which Download adds the names of
      // the files.
      std::string whole = link.substr(0, link.find_first_of("?#"));
      catalogue->base_ = whole.substr(0, whole.rfind('/') + 1);
      catalogue->pieces_ = std::move(list->content);
      // Their names become files here.
      std::erase_if(catalogue->pieces_, [](const Piece& piece) {
        // A bad piece is dropped alone; the rest of the list still counts.
        return !IsHash(piece.hash) || piece.bytes < 0 || piece.bytes > LargestBundle;
      });
      co_return catalogue;
    }
  }
  Log::Warning("[RemoteCatalogue] " + link + ": " + problem);
  co_return nullptr;
}

std::string RemoteCatalogue::Stamped(std::string address, std::string_view hash) {
  // An address with a stamp stays as it is. Otherwise "a.glb" gets "?vhash=" and "a.glb?x=1" gets
  // "&vhash=".
  if (hash.empty() || address.find("vhash=") != std::string::npos) return address;
  address += address.find('?') == std::string::npos ? "?vhash=" : "&vhash=";
  return address.append(hash);
}

const RemoteCatalogue::Piece* RemoteCatalogue::Find(std::string_view key) const {
  // Where two pieces share a key, the first one wins. The pointer leads into pieces_, so it holds
  // only while that list isn't changed.
  auto found = std::find_if(pieces_.begin(), pieces_.end(), [&](const Piece& piece) { return piece.key == key; });
  return found == pieces_.end() ? nullptr : &*found;
}

std::string RemoteCatalogue::PathOf(const Piece& piece) {
  return Files::Data() + "/bundles/" + piece.hash + Link::Extension(piece.file);
}

std::vector<std::string> RemoteCatalogue::Labelled(std::string_view label) const {
  std::vector<std::string> keys;
  for (const Piece& piece : pieces_) {
    if (std::find(piece.labels.begin(), piece.labels.end(), label) != piece.labels.end()) keys.push_back(piece.key);
  }
  return keys;
}

// The piece and all it needs, each once.
void RemoteCatalogue::Collect(std::string_view key, std::vector<const Piece*>& into) const {
  const Piece* piece = Find(key);
  // Stops at unknown keys and at pieces that are in the list already, which also ends circles: if
  // A needs B and B needs A, the result is A, B.
  if (!piece || std::find(into.begin(), into.end(), piece) != into.end()) return;
  into.push_back(piece);
  for (const std::string& other : piece->needs) Collect(other, into);
}

std::vector<Catalogue::Bundle> RemoteCatalogue::Needed(std::string_view key) const {
  std::vector<const Piece*> all;
  Collect(key, all);
  std::vector<Bundle> needed;
  for (const Piece* piece : all) needed.push_back({piece->file, piece->hash, piece->bytes});
  return needed;
}

std::vector<Catalogue::Bundle> RemoteCatalogue::Missing(std::string_view key) const {
  std::vector<Bundle> missing = Needed(key);
  // PathOf looks only at file and hash, so the key may stay empty here.
  std::erase_if(missing, [](const Bundle& bundle) { return Files::Exists(PathOf({"", bundle.name, bundle.hash})); });
  return missing;
}

Task<> RemoteCatalogue::Download(Bundle bundle, Action<int64_t> came, Cancel cancel) {
  auto request = Make<WebRequest>("GET", Stamped(Link::Normal(base_ + bundle.name), bundle.hash));
  // Not awaited at once, so that the loop can ask in each frame how much has come.
  Task<> answer = request->Send(Online::Way());
  for (int64_t told = 0; !answer.Done();) {
    co_await NextFrame(cancel);
    int64_t received = static_cast<int64_t>(request->Received());
    // Tells the growth, not the sum: 300 and then 500 received bytes are told as 300 and 200.
    if (received != told) came(received - std::exchange(told, received));
  }
  if (request->result != WebRequest::Result::Success) throw std::runtime_error(request->error);
  // The hash is compared before anything is written. A wrong file therefore never gets the name by
  // which Missing would take it for present.
  std::string problem = co_await Workers::Run([body = std::move(request->body), hash = bundle.hash,
                                               path = PathOf({"", bundle.name, bundle.hash})] {
    if (Text::Hex(Hash::Sha256(body)) != hash) return std::string("The file is not the one that the catalogue lists.");
    return std::string(Files::Write(path, body, Files::Lasting) ? "" : "The file could not be saved on this device.");
  });
  if (!problem.empty()) throw std::runtime_error(problem);
}

Task<Own<Object>> RemoteCatalogue::Load(std::string key, const std::type_info* type) {
  const Piece* piece = Find(key);
  if (!piece) co_return nullptr;
  std::string path = PathOf(*piece);
  if (*type != typeid(Node)) co_return co_await Resources::Open(path, type);
  Own<Model> model = Model::Load(path);
  co_await model->task();
  if (!model->problem.empty()) throw std::runtime_error(model->problem);
  // Made with the first model and then shared by the later ones.
  if (!shelf_) shelf_ = Make<Scene>("Catalogue", false);
  co_return Own<Object>(model->Place(shelf_->top()));
}

// ---- the one of a ready-made space

namespace {
PerRun<Own<RemoteCatalogue>> current;
}

Task<> DlcCatalogLoader::LoadCatalog(std::string link, Action<> loaded) {
  // Done before the wait, so that a failed load leaves no catalogue rather than the old one.
  ReleaseCurrent();
  Log::Info("[DlcCatalogLoader] loading catalog from " + link);
  Own<RemoteCatalogue> catalogue = co_await RemoteCatalogue::Fetch(link);
  if (!catalogue) {
    Log::Error("[DlcCatalogLoader] failed to load catalog: " + link);
    co_return;
  }
  ReleaseCurrent();  // another one may have come meanwhile
  current = catalogue;
  Contents::Add(catalogue);
  Log::Info("[DlcCatalogLoader] loaded secondary catalog");
  loaded();
}

void DlcCatalogLoader::ReleaseCurrent() {
  // `current` is emptied before Remove runs, so CurrentLocator no longer gives the old one by
  // then. With none there, nothing happens.
  if (Own<RemoteCatalogue> old = std::exchange(*current, nullptr)) Contents::Remove(*old);
}

Catalogue* DlcCatalogLoader::CurrentLocator() { return current->Get(); }
