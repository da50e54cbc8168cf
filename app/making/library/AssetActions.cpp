/*
 * Builds the menus for library files and folders and carries out what is chosen there. Going into
 * the toolbox runs from Keep to Shelve, by way of Get and Download for a model that is not here
 * yet; a step that has to wait gets the next one as an Action. Rename, Replace and Move meet in
 * Change, which updates the library first and the toolbox tile second. Renaming, moving and
 * deleting a folder meet in Relocate, which ends by raising FolderMoved. Items and paths are
 * captured by value, because prompts, downloads and tasks finish after the caller has returned.
 */
#include "app/making/library/AssetActions.h"

#include "app/backend/client/Online.h"
#include "app/files/downloads/CacheSystem.h"
#include "app/interface/files/QueltFilePicker.h"
#include "app/interface/notices/QueltToasts.h"
#include "app/interface/questions/DeleteQuestion.h"
#include "app/interface/questions/QueltPopup.h"
#include "app/interface/questions/QueltPrompt.h"
#include "app/making/library/FilePreview.h"
#include "app/making/library/QueltModelBrowser.h"
#include "app/making/library/QueltOnDevice.h"
#include "app/making/toolbox/QueltSpawnDock.h"
#include "app/making/toolbox/ToolsGenerator.h"
#include "app/space/elements/QueltElementProps.h"
#include "app/space/elements/scene/SceneMaker.h"
#include "base/Text.h"
#include "engine/scene/System.h"

namespace Quelt::UI {

using Item = QueltContextMenu::Item;
using Kind = QueltObjectKinds::Kind;
using Library::FileToSend;

namespace {

void Toast(ToastKind kind, std::string_view key, const QueltLoc::Arguments& arguments) {
  QueltToasts::ShowKeyWith(key, kind, arguments);
}

// A cancelled action is the person's own doing, so it gets no error toast.
void Failed(const std::string& why) {
  if (why != CacheSystem::CancelledReason) Toast(ToastKind::Error, "assets.actionFailed", {why});
}

ToolBoxBTN::mytype TileOf(Kind kind) {
  switch (kind) {
    case Kind::Image: return ToolBoxBTN::myimage;
    case Kind::Video: return ToolBoxBTN::myvideo;
    case Kind::Audio: return ToolBoxBTN::myaudio;
    case Kind::Document: return ToolBoxBTN::PDF;
    default: return ToolBoxBTN::myobject;
  }
}

// An empty folder means the file lies loose, and loose files are shown under the name of their
// kind, so that name is used instead.
std::string FolderPlace(const LibraryItem& item, const std::string& folder) {
  return folder.empty() ? AssetKind::Of(item.Kind()).FolderName() : MediaLibrary::Leaf(folder);
}

void SayMoving(const std::string& folder) {
  const int files = MediaLibrary::CountWithin(folder);
  if (files) QueltToasts::Show(QueltLoc::Plural("assets.movingFiles", files, {std::to_string(files)}));
}

void SayMoved(int failures, std::string_view doneKey, const std::string& name) {
  if (failures)
    QueltToasts::Warning(QueltLoc::Plural("assets.someFailed", failures, {std::to_string(failures)}));
  else
    Toast(ToastKind::Success, doneKey, {name});
}

}  // namespace

// ---- a file

AssetActions::Menu AssetActions::ForFile(const LibraryItem& item, Own<Sprite> picture) {
  const AssetKind& kind = AssetKind::Of(item.Kind());
  Menu menu{Item::Keyed("menu.preview", "visibility", Action<>([item, picture] { Look(item, picture); }))};
  if (item.Kind() != Kind::Document) {
    // Progress of 0 or more means a download is running. The entry stays visible but switched off,
    // as Get would return at once anyway.
    const bool loading = CacheSystem::Instance && CacheSystem::Instance->progressOf(item.fichier) >= 0;
    menu.push_back(QueltOnDevice::Has(item.fichier)
                       ? Item::Keyed("assets.status.onDevice", "download_done", {}).Off()
                       : Item::Keyed("menu.download", "download", Action<>([item] { Get(item); })).Off(loading));
  }
  menu.push_back(AssetCards::Shelved(item.fichier)
                     ? Item::Keyed(std::string(kind.AddedKey()), "check_circle", {}).Off()
                     : Item::Keyed(std::string(kind.AddKey()), "add", Action<>([item] { Keep(item); })));
  menu.push_back(Item::Line());
  menu.push_back(Item::Keyed("assets.menu.edit", "edit", Action<>([item] { Rename(item); })));
  menu.push_back(Item::Keyed("assets.menu.replace", "upload_file", Action<>([item] { Replace(item); })));
  menu.push_back(Item::Sub("assets.menu.moveTo", "drive_file_move", Targets(item)));
  menu.push_back(Item::Keyed("assets.menu.openOriginal", "open_in_new",
                             Action<>([link = item.fichier] { System::OpenLink(link); })));
  menu.push_back(Item::Line());
  menu.push_back(Item::Keyed("common.delete", "delete", Action<>([item] { Delete(item).Forget(); }), true));
  return menu;
}

void AssetActions::Look(const LibraryItem& item, Own<Sprite> picture) {
  const Kind kind = item.Kind();
  // A model has to be on the device before it can be shown. Get fetches it and calls Look again,
  // and this time Has is true, so the code goes on to the preview. The callback asks Has as well,
  // which keeps a file that did not stay from starting another download.
  if (kind == Kind::Model && !QueltOnDevice::Has(item.fichier))
    return Get(item, Action<>([item, picture] {
                 // The library may have been closed meanwhile.
                 if (QueltModelBrowser::IsOpen() && QueltOnDevice::Has(item.fichier)) Look(item, picture);
               }));
  QueltPreviewRequest request{.link = item.fichier, .title = item.Name(), .kind = kind, .poster = std::move(picture)};
  if (kind == Kind::Document) request.data = item;
  if (!AssetCards::Shelved(item.fichier)) {
    request.act = Action<>([item] { Keep(item); });
    request.actKey = AssetKind::Of(kind).AddKey();
  }
  (*FilePreview::open)(request);
}

void AssetActions::Get(const LibraryItem& item, Action<> then) {
  CacheSystem* files = CacheSystem::Instance.Get();
  // Ends without calling then when there is nothing to fetch or the same link is already coming. A
  // caller that must not lose its follow-up has to wait another way, as Keep does with WhenHere.
  if (!files || item.fichier.empty() || files->progressOf(item.fichier) >= 0) return;
  if (files->doesModelExist(item.fichier)) return then();
  // Nothing comes over the web from a backend on this device.
  if (item.Kind() == Kind::Model || Online::Backend().here) return Download(item, then, true);
  // The size is fetched first so that the question can name it. Asking happens here, so Download
  // gets false; the direct call above passes true and leaves the question to the cache.
  files->CalculateFilesTotalSize(
      {item.fichier}, Action<int64_t>([item, then](int64_t bytes) {
        const std::string message =
            bytes > 0
                ? QueltLoc::Get("download.model",
                                {item.Name(), CacheSystem::ConvertKilobytesToReadableSize(static_cast<double>(bytes))})
                : QueltLoc::Get("download.modelUnknown", {item.Name()});
        QueltPopup::Ask(QueltLoc::Get("download.fileTitle"), message, QueltLoc::Get("download.allow"),
                        QueltLoc::Get("download.cancel"), Action<>([item, then] { Download(item, then, false); }));
      }));
}

void AssetActions::Download(const LibraryItem& item, const Action<>& then, bool ask) {
  const std::string name = item.Name();
  CacheSystem::Instance->DownloadWithoutQueue({.links = {item.fichier},
                                               .callback = Action<>([name, then] {
                                                 Toast(ToastKind::Success, "assets.downloaded", {name});
                                                 (*MediaLibrary::Changed)();
                                                 then();
                                               }),
                                               .onFail = Action<const std::string&>([name](const std::string& why) {
                                                 (*MediaLibrary::Changed)();
                                                 // Stopping or refusing the download is a choice, not
                                                 // an error, so it ends without a toast. Changed has
                                                 // gone out already, so lists can drop their
                                                 // progress. The refusal is known by its translated
                                                 // text, so the cache must report it with the same
                                                 // key.
                                                 if (why == CacheSystem::CancelledReason ||
                                                     why == QueltLoc::Get("download.declined"))
                                                   return;
                                                 Toast(ToastKind::Error, "assets.failedGet", {name});
                                               }),
                                               .showAcceptanceUi = ask,
                                               .subject = name});
}

void AssetActions::Keep(const LibraryItem& item) {
  if (AssetCards::Shelved(item.fichier)) return;
  const Action<> shelve([item] { Shelve(item); });
  // Only models must be on the device first; the other kinds go into the toolbox by link straight
  // away. A model that is already coming is waited for, since Get would drop shelve while a
  // download runs.
  if (item.Kind() != Kind::Model || QueltOnDevice::Has(item.fichier)) return shelve();
  if (QueltOnDevice::Comes(item.fichier)) return QueltOnDevice::WhenHere(item.fichier, shelve).Forget();
  Get(item, shelve);
}

void AssetActions::Shelve(const LibraryItem& item) {
  ToolsGenerator* box = ToolsGenerator::Instance.Get();
  // Shelved is asked a second time because a download may lie between Keep and this call, and the
  // file may have been added meanwhile. A record also needs the scene it belongs to, so nothing
  // happens without one.
  if (!box || !SceneMaker::Instance || !SceneMaker::Instance->myTP || AssetCards::Shelved(item.fichier)) return;
  TPDocument record;
  record.idScene = SceneMaker::Instance->myTP->Id;
  record.Id = "0";
  record.Titre = item.Name();
  record.Categorie = "0";
  record.Fichier = item.fichier;
  record.Type = MediaLibrary::TypeFor(item.Kind());
  record.Image = item.Kind() == Kind::Image ? item.fichier : MediaLibrary::Absolute(item.image);
  record.Description = item.description;
  record.Added = "1";
  record.randomNumber = IQueltRecord::NewRandomNumber();
  if (item.Kind() == Kind::Document) {
    QueltElementProps props;
    props.doc = item.id;
    record.properties = props.Write();
  }
  box->GenerateUI({.objtype = TileOf(item.Kind()),
                   .name = item.Name(),
                   .link = item.fichier,
                   .imageLink = record.Image.value_or(""),
                   .data = record});
  if (QueltSpawnDock::Instance) QueltSpawnDock::Instance->ShowNew(item.fichier);
  QueltToasts::ShowKey("models.added", ToastKind::Success);
  (*MediaLibrary::Changed)();
}

void AssetActions::Unshelve(const std::string& link) {
  ToolsGenerator* box = ToolsGenerator::Instance.Get();
  // An empty link would match tiles that have none, so it is turned away. Otherwise all tiles with
  // the link go, and TilesChanged is called only if one did.
  if (!box || link.empty()) return;
  if (std::erase_if(box->ObjectsInSpawnlist, [&](const ToolBoxBTN& tile) { return tile.link == link; }))
    box->TilesChanged();
}

// ---- changing one

namespace {

// Its tile in the toolbox would keep the old name, or place the old file.
void RenewTile(const LibraryItem& before, const LibraryItem& now) {
  ToolsGenerator* box = ToolsGenerator::Instance.Get();
  if (!box || (now.Name() == before.Name() && now.fichier == before.fichier)) return;
  const auto tile = std::ranges::find(box->ObjectsInSpawnlist, before.fichier, &ToolBoxBTN::link);
  if (before.fichier.empty() || tile == box->ObjectsInSpawnlist.end()) return;
  tile->name = now.Name();
  tile->link = now.fichier;
  // An image tile uses its own link as picture, so that has to follow. A separate picture is kept.
  if (tile->imageLink == before.fichier) tile->imageLink = now.fichier;
  if (auto* record = std::get_if<TPDocument>(&tile->data)) {
    record->Titre = tile->name;
    record->Fichier = tile->link;
    record->Image = tile->imageLink;
    if (now.fichier != before.fichier) record->pages.clear();
  }
  box->TilesChanged();
}

}  // namespace

// item keeps the state from before the change, and RenewTile needs its old link to find the tile
// and the new state to fill it. If the library refuses, the tile stays as it was and the reason is
// shown.
Task<> AssetActions::Change(LibraryItem item, MediaLibrary::Change change, std::string done) {
  const Reading<LibraryItem> changed = co_await MediaLibrary::Update(item, std::move(change));
  if (!changed) co_return Failed(changed.why);
  RenewTile(item, *changed);
  QueltToasts::Success(done);
}

void AssetActions::Rename(const LibraryItem& item) {
  // The bare word description counts as none, so the field opens empty instead of showing it as
  // somebody's text.
  const std::string description = item.description == "description" ? "" : item.description;
  QueltPrompt::Ask(
      QueltLoc::Get("assets.edit.title"), "",
      {{.labelKey = "assets.edit.name",
        .value = item.Name(),
        .placeholderKey = "assets.edit.namePlaceholder",
        .limit = 120},
       {.labelKey = "assets.edit.description",
        .value = description,
        .placeholderKey = "assets.edit.descriptionPlaceholder",
        .multiline = true,
        .limit = 500}},
      "common.save",
      [](const QueltPrompt::Values& values) {
        return Text::IsBlank(values[0]) ? QueltLoc::Get("assets.error.nameEmpty") : std::string();
      },
      Action<const QueltPrompt::Values&>([item](const QueltPrompt::Values& values) {
        Change(item, {.title = Text::Trim(values[0]), .description = values[1]}, QueltLoc::Get("assets.saved"))
            .Forget();
      }));
}

void AssetActions::Replace(const LibraryItem& item) {
  QueltFilePicker::ChooseFile(
      Action<const QueltFilePicker::Paths&>([item](const QueltFilePicker::Paths& paths) {
        const std::string& path = paths.front();
        // Without a slash rfind gives npos, and npos + 1 wraps round to 0, so the whole path is
        // the name. With "a/b.png" the slash is at 1 and the name starts at 2, "b.png".
        const std::string name = path.substr(path.rfind('/') + 1);
        // Change sends no new kind, so the file must be of the kind the item already has; another
        // is refused before anything is sent.
        if (MediaLibrary::Guess(name) != item.Kind()) {
          return Toast(ToastKind::Error, "assets.wrongKind", {name, AssetKind::Of(item.Kind()).FolderName()});
        }
        Toast(ToastKind::Info, "assets.replacing", {item.Name()});
        Change(item, {.file = FileToSend{name, path}}, QueltLoc::Get("assets.replaced", {item.Name()})).Forget();
      }),
      {}, {}, MediaLibrary::Extensions(item.Kind()));
}

Task<> AssetActions::Move(LibraryItem item, std::string folder) {
  folder = MediaLibrary::Normalize(folder);
  if (MediaLibrary::Same(folder, item.folder)) co_return;
  // Made before the call below, because item is moved from there.
  const std::string done = QueltLoc::Get("assets.moved", {item.Name(), FolderPlace(item, folder)});
  co_await Change(std::move(item), {.folder = folder}, done);
}

Task<> AssetActions::Delete(LibraryItem item) {
  const std::string title = QueltLoc::Get("assets.delete.title", {item.Name()}),
                    message = QueltLoc::Get("assets.delete.message");
  // A no ends it here. The tile goes only after the library has deleted the file, so a failed
  // delete leaves the toolbox as it was.
  if (!co_await MeansToDelete(title, message)) co_return;
  Reading<bool> gone = co_await MediaLibrary::Delete(item);
  if (!gone) co_return Failed(gone.why);
  Unshelve(item.fichier);
  Toast(ToastKind::Success, "assets.deleted", {item.Name()});
}

// ---- where something can go

AssetActions::Menu AssetActions::Targets(const LibraryItem& item) {
  const AssetKind& kind = AssetKind::Of(item.Kind());
  auto move = [item](const std::string& folder) { Move(item, folder).Forget(); };
  // The kind's own name stands for no folder at all, so choosing it moves the file out. It is off
  // for a file that is loose already.
  Menu menu{Item::Literal(kind.FolderName(), std::string(kind.icon), Action<>([move] { move(""); }))
                .Off(item.Folder().empty())};
  AddFolders(menu, "", item.Folder(), "", move);
  menu.push_back(Item::Line());
  menu.push_back(Item::Keyed("assets.menu.newFolderHere", "create_new_folder",
                             Action<>([move] { AskFolderName("", Action<const std::string&>(move)); })));
  return menu;
}

AssetActions::Menu AssetActions::Targets(const std::string& folder) {
  const std::string parent = MediaLibrary::Parent(folder);
  auto move = [folder](const std::string& into) { MoveFolder(folder, into); };
  // Goes by the parent: a folder without one is at the top already. Passing the folder itself on
  // as without keeps it and all below it from being offered as its own target.
  Menu menu{Item::Keyed("assets.menu.topLevel", "home", Action<>([move] { move(""); })).Off(parent.empty())};
  AddFolders(menu, "", parent, folder, move);
  return menu;
}

// Calls itself for the folders inside each folder. With "a" and "a/b", the menu inside "a" starts
// with one entry, put in "a", and gains a line and "b", so its size is 3 and it becomes a submenu.
// The one inside "b" stays at 1, so "b" becomes a plain entry.
void AssetActions::AddFolders(Menu& menu, const std::string& parent, const std::string& current,
                              const std::string& without, const Choose& choose) {
  std::vector<std::string> folders = MediaLibrary::Children(parent);
  std::erase_if(folders, [&](const auto& path) { return !without.empty() && MediaLibrary::Within(path, without); });
  if (!folders.empty() && !menu.empty()) menu.push_back(Item::Line());
  for (const std::string& path : folders) {
    const std::string name = MediaLibrary::Leaf(path);
    // An empty current means the thing lies in no folder, so no entry is switched off. A current
    // folder with others inside still opens as a submenu, since those remain valid targets.
    const bool here = !current.empty() && MediaLibrary::Same(path, current);
    const Action<> go([choose, path] { choose(path); });
    Menu inside{Item::Literal(QueltLoc::Get("assets.menu.putIn", {name}), "folder_open", go).Off(here)};
    AddFolders(inside, path, current, without, choose);
    menu.push_back(inside.size() > 1 ? Item::SubLiteral(name, "folder", inside)
                                     : Item::Literal(name, "folder", go).Off(here));
  }
}

// ---- folders

AssetActions::Menu AssetActions::ForFolder(const std::string& path) {
  return {Item::Keyed("assets.menu.open", "folder_open", Action<>([path] { (*Opened)(path); })),
          Item::Keyed("assets.menu.newInside", "create_new_folder", Action<>([path] { NewFolder(path, true); })),
          Item::Keyed("assets.menu.renameFolder", "edit", Action<>([path] { RenameFolder(path); })),
          Item::Sub("assets.menu.moveTo", "drive_file_move", Targets(path)),
          Item::Line(),
          Item::Keyed("assets.menu.deleteFolder", "delete", Action<>([path] { DeleteFolder(path).Forget(); }), true)};
}

std::string AssetActions::FolderNameProblem(const std::string& parent, const std::string& name,
                                            const std::string& allowed) {
  const std::string plain = MediaLibrary::Normalize(name), path = MediaLibrary::Join(parent, plain);
  if (plain.empty()) return QueltLoc::Get("assets.error.nameEmpty");
  if (name.find_first_of("/\\") != std::string::npos) return QueltLoc::Get("assets.error.nameSlash");
  const bool taken = MediaLibrary::Exists(path) || MediaLibrary::Reserved(path);
  // RenameFolder passes the folder's own path as allowed; without that, saving the name unchanged
  // would fail as taken.
  if (taken && (allowed.empty() || !MediaLibrary::Same(path, allowed)))
    return QueltLoc::Get("assets.error.folderExists", {plain});
  return "";
}

namespace {

void AskName(std::string_view titleKey, const std::string& parent, const std::string& value, const std::string& allowed,
             const char* confirmKey, const Action<const std::string&>& named) {
  // Says where the new folder will go. A rename has a value and the top level has no parent, so
  // both leave the message empty. A parent "a/b" reads "a / b".
  const std::string message =
      parent.empty() || !value.empty()
          ? ""
          : QueltLoc::Get("assets.newFolder.inside", {Text::Replace(MediaLibrary::Normalize(parent), "/", " / ")});
  QueltPrompt::Ask(
      QueltLoc::Get(titleKey), message,
      {{.labelKey = "assets.newFolder.name",
        .value = value,
        .placeholderKey = "assets.newFolder.placeholder",
        .limit = 60}},
      confirmKey,
      [parent, allowed](const QueltPrompt::Values& values) {
        return AssetActions::FolderNameProblem(parent, values[0], allowed);
      },
      Action<const QueltPrompt::Values&>([named](const QueltPrompt::Values& values) { named(values[0]); }));
}

}  // namespace

void AssetActions::AskFolderName(const std::string& parent, Action<const std::string&> made) {
  AskName("assets.newFolder.title", parent, "", "", "common.create",
          Action<const std::string&>([parent, made](const std::string& name) {
            const std::string path = MediaLibrary::MakeFolder(parent, name);
            if (!path.empty()) made(path);
          }));
}

void AssetActions::NewFolder(const std::string& parent, bool seen) {
  AskFolderName(parent, Action<const std::string&>([seen](const std::string& path) {
                  Toast(ToastKind::Success, seen ? "assets.folderMade" : "assets.folderMadeTop",
                        {MediaLibrary::Leaf(path)});
                }));
}

void AssetActions::RenameFolder(const std::string& path) {
  const std::string parent = MediaLibrary::Parent(path);
  AskName("assets.renameFolder.title", parent, MediaLibrary::Leaf(path), path, "common.save",
          Action<const std::string&>([path, parent](const std::string& name) {
            const std::string to = MediaLibrary::Join(parent, name);
            if (!MediaLibrary::Same(path, to)) Relocate(path, to, "assets.folderRenamed").Forget();
          }));
}

void AssetActions::MoveFolder(const std::string& path, const std::string& into) {
  // Moving "a/b" into "c" gives "c/b". Into "a" gives the path it has, and into "a/b/d" would put
  // it inside itself; neither does anything.
  const std::string to = MediaLibrary::Join(into, MediaLibrary::Leaf(path));
  const bool inside = !into.empty() && MediaLibrary::Within(into, path);
  if (!inside && !MediaLibrary::Same(path, to)) Relocate(path, to, "assets.folderMoved").Forget();
}

// Without a place to go, its files leave every folder.
Task<> AssetActions::Relocate(std::string from, std::string to, std::string doneKey) {
  // Counts the files under the old path, so it has to come before the move.
  SayMoving(from);
  // Runs before the wait below, so uploads that finish meanwhile have already been told of the new
  // place.
  AssetUploads::Follow(from, to);
  const int failures = co_await MediaLibrary::MoveFolder(from, to.empty() ? std::nullopt : std::optional(to));
  // A negative result is not a count: no summary follows and FolderMoved is not raised, so
  // listeners keep the old path. A positive one still raises it, even though some files failed.
  if (failures == MediaLibrary::NotRead) QueltToasts::ShowKey("assets.failed", ToastKind::Error);
  if (failures < 0) co_return;
  SayMoved(failures, doneKey, MediaLibrary::Leaf(to.empty() ? from : to));
  (*FolderMoved)(from, to);
}

Task<> AssetActions::DeleteFolder(std::string path) {
  const int files = MediaLibrary::CountWithin(path);
  const std::string name = MediaLibrary::Leaf(path), title = QueltLoc::Get("assets.deleteFolder.title", {name}),
                    message = files ? QueltLoc::Plural("assets.deleteFolder.message", files, {std::to_string(files)})
                                    : QueltLoc::Get("assets.deleteFolder.emptyMessage");
  // Deleting a folder is a move to nowhere, so the files stay in the library and only the folder
  // goes.
  if (co_await MeansToDelete(title, message)) co_await Relocate(path, "", "assets.folderDeleted");
}

}  // namespace Quelt::UI
