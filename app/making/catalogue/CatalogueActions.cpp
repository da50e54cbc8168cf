/*
 * Carries out what somebody chooses for an item of the catalogue: look at it, fetch it, keep it in
 * the toolbox, place it in the space or end its sharing. The file's link identifies an item
 * throughout, on the device as well as on the shelf. Placing goes through Shelve, so whatever is
 * placed also has a tile in the toolbox. Keeping does too, but fetches a model's file first.
 */
#include "app/making/catalogue/CatalogueActions.h"

#include "app/backend/client/Online.h"
#include "app/backend/client/QueltCreatorApi.h"
#include "app/files/downloads/CacheSystem.h"
#include "app/interface/notices/QueltToasts.h"
#include "app/interface/questions/DeleteQuestion.h"
#include "app/making/catalogue/QueltLibraryPage.h"
#include "app/making/library/AssetCards.h"
#include "app/making/library/FilePreview.h"
#include "app/making/library/LibraryNames.h"
#include "app/making/library/QueltModelBrowser.h"
#include "app/making/library/QueltOnDevice.h"
#include "app/making/toolbox/QueltSpawnDock.h"
#include "app/making/toolbox/TileSpawner.h"
#include "app/making/toolbox/ToolsGenerator.h"
#include "app/space/elements/QueltElementProps.h"
#include "app/space/elements/scene/SceneMaker.h"
#include "engine/scene/System.h"

namespace Quelt::UI {

using Family = CatalogueActions::Library::Family;
using Menus = QueltContextMenu::Item;

namespace {

constexpr float SoundReach = 15;  // metres

std::vector<ToolBoxBTN>* Tiles() {
  return ToolsGenerator::Instance ? &ToolsGenerator::Instance->ObjectsInSpawnlist : nullptr;
}

bool IsModel(const CatalogueActions::Item& item) { return item->family == Family::Models; }
std::string_view KeepKey(const CatalogueActions::Item& item) {
  return IsModel(item) ? "menu.addToModels" : "assets.menu.addToAssets";
}

// Sounds are heard where they are, music everywhere.
std::string Properties(const CatalogueActions::Item& item) {
  // Other families get no properties at all. A sound is spatial with a range of 15; music is
  // written as not spatial, with no range set here.
  if (item->family != Family::Sounds && item->family != Family::Music) return {};
  QueltElementProps props;
  props.spatial = item->family == Family::Sounds;
  if (props.spatial) props.range = SoundReach;
  return props.Write();
}

// A model's tile carries its catalogue record as it is; the other families get a new document that
// belongs to the current scene. This needs SceneMaker and its myTP, which Shelve checks
// beforehand.
ToolBoxBTN TileOf(const CatalogueActions::Item& item) {
  const std::string picture = item->record.Image.value_or("");
  ToolBoxBTN tile{.name = item->Name(), .link = item->File(), .imageLink = picture, .properties = Properties(item)};
  if (IsModel(item)) {
    tile.data = item->record;
    return tile;
  }
  const bool panorama = item->family == Family::Panoramas;
  tile.objtype = panorama ? ToolBoxBTN::myimage : ToolBoxBTN::myaudio;
  // Audio gets no picture. A panorama without one uses its own file, which is an image already.
  tile.imageLink = !panorama ? "" : picture.empty() ? item->File() : picture;
  TPDocument record;
  record.idScene = SceneMaker::Instance->myTP->Id;
  record.Id = record.Categorie = "0";
  record.Titre = item->Name();
  record.Fichier = item->File();
  record.Type = std::string(Quelt::Library::LibraryNames::TypeFor(CatalogueActions::Library::KindOf(item->family)));
  record.Image = tile.imageLink;
  record.Description = item->description;
  record.Added = "1";
  tile.data = record;
  return tile;
}

}  // namespace

bool CatalogueActions::OnShelf(const std::string& link) { return AssetCards::Shelved(link); }

bool CatalogueActions::Loading(const std::string& link) { return QueltOnDevice::Comes(link); }

// ---- looking at it

void CatalogueActions::Press(const Item& item, Own<Sprite> picture) {
  // Only a model has to be on the device before it can be looked at; other items open at once from
  // their link.
  if (!IsModel(item) || QueltOnDevice::Has(item->File())) return Look(item, std::move(picture));
  Download(item, Action<>([item, picture] {
             if (QueltModelBrowser::IsOpen()) Look(item, picture);  // it may have been closed meanwhile
           }));
}

void CatalogueActions::Look(const Item& item, Own<Sprite> picture) {
  QueltPreviewRequest request{.link = item->File(),
                              .title = item->Name(),
                              .kind = Library::KindOf(item->family),
                              .poster = std::move(picture),
                              .act = Action<>([item] { Place(item, Way::Usual).Forget(); }),
                              .actKey = item->family == Family::Panoramas ? "menu.as360" : "menu.addToWorld",
                              .actGlyph = "\uE145",
                              .description = item->description};
  // An environment that isn't on the shelf yet gets a second button, which keeps it without
  // placing it.
  if (IsModel(item) && Library::IsEnvironment(item->record) && !OnShelf(item->File())) {
    request.also = Action<>([item] { Keep(item); });
    request.alsoKey = KeepKey(item);
  }
  (*FilePreview::open)(request);
}

std::vector<QueltContextMenu::Item> CatalogueActions::Menu(const Item& item, Own<Sprite> picture) {
  const std::string link = item->File();
  // Read once, when the menu is made: an open menu doesn't follow a download that ends meanwhile.
  const bool here = QueltOnDevice::Has(link), shelved = OnShelf(link), model = IsModel(item);
  auto keyed = [](std::string_view key, const char* icon, Action<> go) {
    return Menus::Keyed(std::string(key), icon, std::move(go));
  };
  auto place = [&](std::string_view key, const char* icon, Way way) {
    return keyed(key, icon, Action<>([item, way] { Place(item, way).Forget(); }));
  };
  std::vector<Menus> menu;
  // A model that isn't here yet has no preview entry, only the download. Other items can be
  // previewed without one.
  if (here || !model) menu.push_back(keyed("menu.preview", "visibility", Action<>([=] { Look(item, picture); })));
  menu.push_back(here ? keyed("assets.status.onDevice", "download_done", {}).Off()
                      : keyed("menu.download", "download", Action<>([item] { Download(item); })).Off(Loading(link)));
  if (shelved)
    menu.push_back(keyed("menu.removeFromModels", "delete", Action<>([item] { Remove(item); })));
  else
    menu.push_back(keyed(KeepKey(item), "add", Action<>([item] { Keep(item); })));
  menu.push_back(Menus::Line());
  if (item->family == Family::Panoramas) {
    menu.push_back(place("menu.as360", "public", Way::Usual));
    menu.push_back(place("menu.asSky", "dark_mode", Way::Sky));
  } else {
    menu.push_back(place("menu.addToWorld", "add_location", Way::Usual));
  }
  if (item->mayRemove) {
    menu.push_back(Menus::Line());
    menu.push_back(Menus::Keyed("catalogue.remove", "delete", Action<>([item] { EndSharing(item).Forget(); }), true));
  }
  // Only the other families offer their original file as a link.
  if (model) return menu;
  menu.push_back(Menus::Line());
  menu.push_back(keyed("assets.menu.openOriginal", "open_in_new", Action<>([link] { System::OpenLink(link); })));
  return menu;
}

// ---- fetching it

void CatalogueActions::Download(const Item& item, Action<> then) {
  CacheSystem* files = CacheSystem::Instance.Get();
  const std::string name = item->Name();
  // Returns without calling `then` if the file is already on its way. Whoever needs to go on after
  // that download must wait in another way, as Keep does.
  if (!files || item->File().empty() || Loading(item->File())) return;
  // Already here: goes straight on, without a notice of a download that didn't happen.
  if (files->doesModelExist(item->File())) return then();
  files->DownloadWithoutQueue({.links = {item->File()},
                               .callback = Action<>([name, then] {
                                 QueltToasts::ShowKeyWith("assets.downloaded", ToastKind::Success, {name});
                                 then();
                               }),
                               .onFail = Action<const std::string&>([name](const std::string& why) {
                                 // Whoever cancelled or declined knows it, so that isn't shown as
                                 // an error.
                                 if (why == CacheSystem::CancelledReason || why == QueltLoc::Get("download.declined"))
                                   return;
                                 QueltToasts::ShowKeyWith("assets.failedGet", ToastKind::Error, {name});
                               }),
                               // Nothing comes over the web from a backend on this device.
                               .showAcceptanceUi = !Online::Backend().here,
                               .subject = name});
}

// ---- the toolbox

std::optional<ToolBoxBTN> CatalogueActions::Shelve(const Item& item, bool say) {
  // Gives back a copy of the item's tile, made now if there is none. Nothing comes back for an
  // item without a file, or when no scene is there to take it. `say` is false for Place, where the
  // notice of a new tile would only distract.
  if (item->File().empty()) return {};
  if (OnShelf(item->File())) return *std::ranges::find(*Tiles(), item->File(), &ToolBoxBTN::link);
  if (!Tiles() || !SceneMaker::Instance || !SceneMaker::Instance->myTP) {
    QueltToasts::ShowKey("library.media.noRoom", ToastKind::Warning, 3.5f);
    return {};
  }
  const ToolBoxBTN tile = TileOf(item);
  ToolsGenerator::Instance->GenerateUI(tile);
  if (say && QueltSpawnDock::Instance) QueltSpawnDock::Instance->ShowNew(tile.link);
  if (say) QueltToasts::ShowKeyWith("models.added", ToastKind::Success, {item->Name()});
  return tile;
}

void CatalogueActions::Keep(const Item& item) {
  auto shelve = [item] { Shelve(item, true); };
  // Three cases: a model on its way is waited for, as Download would return without shelving it;
  // another model is fetched first, if need be; anything else is shelved at once, as its tile
  // needs only the link.
  if (IsModel(item) && Loading(item->File()))
    QueltOnDevice::WhenHere(item->File(), Action<>(shelve)).Forget();
  else if (IsModel(item))
    Download(item, Action<>(shelve));
  else
    shelve();
}

// Takes away only the tile. The downloaded file and what was already placed aren't touched here.
void CatalogueActions::Remove(const Item& item) {
  if (!OnShelf(item->File())) return;
  Tiles()->erase(std::ranges::find(*Tiles(), item->File(), &ToolBoxBTN::link));
  ToolsGenerator::Instance->TilesChanged();
  QueltToasts::ShowKeyWith("models.removed", ToastKind::Info, {item->Name()});
}

// ---- the catalogue

Task<> CatalogueActions::EndSharing(Item item) {
  // The item is taken by value, because this runs on after the caller has returned. Nothing is
  // sent until the question is answered with yes.
  const std::string title = QueltLoc::Get("catalogue.remove.title", {item->Name()}),
                    message = QueltLoc::Get("catalogue.remove.about");
  if (!co_await MeansToDelete(title, message)) co_return;
  const auto reply =
      co_await QueltCreatorApi::Post("/modele3ds/delete/" + item->record.Id.value_or(""), Json::object());
  // On failure the backend's own words are shown and the page stays as it is; it is loaded again
  // only once the item is gone.
  if (!reply.ok) co_return QueltToasts::Show(reply.error, ToastKind::Error);
  QueltToasts::ShowKeyWith("catalogue.remove.done", ToastKind::Success, {item->Name()});
  if (QueltLibraryPage* page = QueltLibraryPage::Models.Get()) page->Load(true);
}

// ---- the space

Task<Ref<RuntimeMadeObject>> CatalogueActions::Place(Item item, Way way) {
  std::optional<ToolBoxBTN> tile = Shelve(item, false);
  if (!tile) co_return nullptr;
  // Closed only once there is a tile, so that after a refusal the browser stays open.
  QueltModelBrowser::Close();
  using As = TileSpawner::As;
  // The way matters for panoramas alone: Sky makes one the sky, Usual puts it around the viewer.
  // Anything else is placed as a thing, whichever way was asked for.
  const As as = item->family != Family::Panoramas ? As::Thing : way == Way::Sky ? As::Sky : As::Around;
  // Shelve may have found an older tile with other properties. They are set anew from the item's
  // family, on the copy, so the tile on the shelf stays as it was.
  tile->properties = Properties(item);
  Ref<RuntimeMadeObject> placed = co_await TileSpawner::Place(*tile, as);
  if (!placed) QueltToasts::ShowKey("menu.addToWorld.failed", ToastKind::Warning, 3.5f);
  co_return placed;
}

}  // namespace Quelt::UI
