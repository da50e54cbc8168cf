/*
 * Makes the cards of a library page and keeps each in step with what it stands for: a file, an
 * upload, a folder or nothing yet. Build makes a card once, Dress fills it from an entry, Refresh
 * renews what changes by itself, and Paint answers to the pointer. The key in dressedAs ties them
 * together: it tells whether the picture must be fetched again and whether a late one still
 * belongs to the card. LookAtShelf has to run before file cards are dressed, since their shelf
 * state comes from the page's own copy.
 */
#include "app/making/library/AssetCards.h"

#include "app/backend/client/ApiConnection.h"
#include "app/files/downloads/CacheSystem.h"
#include "app/files/pictures/Davinci.h"
#include "app/interface/cards/QueltLoadQueue.h"
#include "app/interface/kit/QueltChatWords.h"
#include "app/interface/kit/QueltIconSprites.h"
#include "app/interface/kit/QueltLoc.h"
#include "app/interface/notices/QueltTooltip.h"
#include "app/interface/panels/LitStage.h"
#include "app/interface/panels/ShelfCard.h"
#include "app/interface/screen/QueltScreen.h"
#include "app/making/library/AssetActions.h"
#include "app/making/library/FilePreview.h"
#include "app/making/library/QueltOnDevice.h"
#include "app/making/toolbox/ToolsGenerator.h"
#include "app/space/media/QueltPdfLibrary.h"
#include "base/Numbers.h"
#include "base/Text.h"
#include "engine/scene/Clock.h"

namespace Quelt::UI {

using Kind = QueltObjectKinds::Kind;
using Mode = QueltAssetCard::Mode;
using Icons = QueltIconSprites;
using Quelt::Creator::ShelfCard;

namespace {

// Of falls back to index 4 for a kind that has no row, so the document row has to keep that place.
constexpr AssetKind Kinds[]{
    {Kind::Model, "view_in_ar_fill", "view_in_ar_lg", "assets.folder.models", "assets.kind.models"},
    {Kind::Image, "image_fill", "image_lg", "assets.folder.images", "assets.kind.images"},
    {Kind::Video, "movie_fill", "movie_lg", "assets.folder.videos", "assets.kind.videos"},
    {Kind::Audio, "music_note_fill", "music_note_lg", "assets.folder.audio", "assets.kind.audio"},
    {Kind::Document, "description_fill", "description_lg", "assets.folder.documents", "assets.kind.documents"}};

// Stands in dressedAs while a card has neither file, upload nor folder; Refresh makes such a card
// pulse and Paint lets it ignore the pointer.
constexpr const char* Waiting = "waiting";

const QueltTheme& Theme() { return *QueltThemes::Current(); }

void Show(const Component* part, bool shown) {
  if (part) part->node().SetActive(shown);
}

void Tint(Image& image, std::string_view icon, const Color& colour) {
  Icons::Set(&image, icon);
  image.SetColor(colour);
}

void Say(QueltAssetCard& card, const std::string& words, std::string_view icon, const Color& colour) {
  // Set only when the words differ, as a refresh can bring the same ones again. The success and
  // muted colours go to the mark alone, and the words then take the secondary colour.
  if (card.status->text() != words) card.status->SetText(words);
  const auto& colors = Theme().palette;
  card.status->SetColor(colour == colors.success || colour == colors.textMuted ? colors.textSecondary : colour);
  if (!icon.empty()) Tint(*card.statusMark, icon, colour);
}

void Fill(QueltAssetCard& card, float share, const Color& colour) {
  // The right anchor is the share of the track: 0.4 fills the left 40 percent. Clamped, so the
  // fill stays within the track.
  card.trackFill->box().SetAnchors({0, 0}, {std::clamp(share, 0.0f, 1.0f), 1});
  card.trackFill->SetColor(colour);
}

std::string Percent(float share) { return std::to_string(Numbers::RoundToInt(std::clamp(share, 0.0f, 1.0f) * 100)); }

}  // namespace

bool AssetEntry::operator==(const AssetEntry& other) const {
  // Two files are compared by id, not by pointer, so an item read anew is still the same entry.
  // With a file on one side only, !file == !other.file is false.
  const bool sameFile = file && other.file ? file->item.id == other.file->item.id : !file == !other.file;
  return mode == other.mode && kind == other.kind && path == other.path && sameFile && upload == other.upload;
}

// ---- kinds

const AssetKind& AssetKind::Of(Kind kind) {
  auto found = std::ranges::find(Kinds, kind, &AssetKind::kind);
  return found == std::end(Kinds) ? Kinds[4] : *found;
}

std::string AssetKind::FolderName() const { return QueltLoc::Get(folderKey); }
Color AssetKind::Colour() const { return QueltObjectKinds::Colour(kind, QueltThemes::Current()); }
std::string_view AssetKind::AddKey() const {
  return kind == Kind::Model ? "assets.menu.addToShelf" : "assets.menu.addToAssets";
}
std::string_view AssetKind::AddedKey() const {
  return kind == Kind::Model ? "assets.status.onShelf" : "assets.status.inAssets";
}

// ---- what a card stands for

const LibraryItem* AssetCards::FileOf(const QueltAssetCard& card) {
  // Null when the card stands for no file. DressFile, BringPicture and RefreshFile read through
  // the result without a check, so they may run only for a card that has one.
  auto* file = dynamic_cast<AssetFile*>(card.item.Get());
  return file ? &file->item : nullptr;
}

AssetUpload* AssetCards::UploadOf(const QueltAssetCard& card) { return dynamic_cast<AssetUpload*>(card.upload.Get()); }

void AssetCards::Page::LookAtShelf() {
  // A copy of the links as a set, so each card needs one lookup instead of a walk through the
  // tiles. It goes stale when the toolbox changes, until this runs again; Shelved reads the live
  // list.
  shelf.clear();
  if (!ToolsGenerator::Instance) return;
  for (const ToolBoxBTN& tile : ToolsGenerator::Instance->ObjectsInSpawnlist) shelf.insert(tile.link);
}

bool AssetCards::Shelved(const std::string& link) {
  return !link.empty() && ToolsGenerator::Instance &&
         std::ranges::find(ToolsGenerator::Instance->ObjectsInSpawnlist, link, &ToolBoxBTN::link) !=
             ToolsGenerator::Instance->ObjectsInSpawnlist.end();
}

// ---- building and filling

QueltAssetCard& AssetCards::Build(Node& parent, QueltAssetPage& page) {
  QueltCardView& view = ShelfCard::Build(parent, "assets.menu.addToShelf", "assets.menu.more", page.scale);
  auto& made = view.node().Add<QueltAssetCard>([&](QueltAssetCard& card) {
    static_cast<QueltCardParts&>(card) = view;
    card.page = page;
    card.dressedAs = Waiting;
    card.drop = view.node().Add<QueltAssetDrop>([&](QueltAssetDrop& drop) {
      drop.plate = view.plate;
      drop.edge = view.edge;
      drop.SetEnabled(false);
    });
  });
  // Only the component is switched off. Its node is still turned on and off by RefreshFile and
  // read by Paint as the mark of a shelved file.
  view.flag->SetEnabled(false);
  view.add->SetVariant(ButtonVariant::Secondary);  // one on each card: none is the next step
  view.add->clicked.Listen(&made, [&made] {
    // Asks for the file at the click, because the card may have been dressed for another entry
    // since it was built.
    if (const LibraryItem* file = FileOf(made)) AssetActions::Keep(*file);
  });
  view.more->clicked.Listen(&made, [&made] {
    const auto corners = QueltScreen::ScreenCorners(made.more->node().Need<Box>());
    if (made.page) made.page->Menu(made, {corners[0].x, corners[0].y});
  });
  return made;
}

void AssetCards::Dress(QueltAssetCard& card, const AssetEntry& entry, const Page& page) {
  card.mode = entry.mode;
  card.kind = static_cast<int32_t>(entry.kind);
  card.path = entry.path;
  card.item = entry.file;
  card.upload = entry.upload;
  // Off for every entry; DressFolder turns it on again, so only folders take drops.
  card.drop->SetEnabled(false);
  const bool folder = entry.mode == Mode::Folder || entry.mode == Mode::TypeFolder, file = bool(entry.file),
             upload = bool(entry.upload);
  Show(card.folderArt.Get(), folder);
  Show(card.badge->node().parent()->Get<Box>(), (file && !page.oneKind) || upload);
  const bool hasMenu = entry.mode == Mode::Folder || file || upload;
  Show(card.more.Get(), hasMenu);
  card.node().Need<QueltTooltipTarget>().SetKey(hasMenu ? "assets.card.tip" : "assets.card.tip.open");
  Show(card.statusMark.Get(), file || upload);
  // RefreshFile sets these parts for files. The other entries never reach it, so what an earlier
  // file left on the card is cleared here.
  if (!file) {
    Show(card.picture.Get(), false);
    ShelfCard::ShowSign(card, upload, folder);
    Show(card.add.Get(), false);
    Show(card.flag.Get(), false);
    Show(card.track.Get(), upload);
    QueltOnDevice::Mark(&card.picture->node().parent()->Need<Box>(), false);
  }
  if (folder) return DressFolder(card, entry);
  if (!file && !upload) {
    card.dressedAs = Waiting;
    card.title->SetText("");
    card.status->SetText("");
    return;
  }
  const AssetKind& kind = AssetKind::Of(entry.kind);
  Tint(*card.badgeMark, kind.icon, kind.Colour());
  if (file) return DressFile(card, page);
  card.dressedAs = "upload";
  QueltChatWords::Typed(card.title.Get(), entry.upload->name);
  Icons::Set(card.art.Get(), kind.art);
  RefreshUpload(card);
}

// 3 files and 1 folder give the .one words for folders, a dot and the .many words for files. A
// zero on one side leaves that side out, and two zeros give the empty text.
std::string AssetCards::CountWords(int files, int folders) {
  auto words = [](const char* key, int count) {
    return QueltLoc::Get(std::string(key) + (count == 1 ? ".one" : ".many"), {std::to_string(count)});
  };
  if (!files && !folders) return QueltLoc::Get("assets.folderEmpty");
  if (!folders) return words("assets.files", files);
  return words("assets.folders", folders) + (files ? " · " + words("assets.files", files) : "");
}

void AssetCards::DressFolder(QueltAssetCard& card, const AssetEntry& entry) {
  const bool ofKind = entry.mode == Mode::TypeFolder;
  const AssetKind& kind = AssetKind::Of(entry.kind);
  const auto& colors = Theme().palette;
  card.dressedAs = "folder";
  QueltAssetDrop& drop = *card.drop;
  drop.SetEnabled(true);
  drop.typeFolder = ofKind;
  drop.kind = card.kind;
  drop.path = entry.path;
  QueltChatWords::Typed(card.title.Get(), ofKind ? kind.FolderName() : MediaLibrary::Leaf(entry.path));
  const int folders = ofKind ? 0 : static_cast<int>(MediaLibrary::Children(entry.path).size());
  const int files = ofKind ? MediaLibrary::CountLoose(entry.kind) : MediaLibrary::CountIn(entry.path);
  // Until the index is ready, an ellipsis takes the place of counts that could be wrong.
  Say(card, MediaLibrary::IndexReady() ? CountWords(files, folders) : "…", "", colors.textMuted);
  constexpr Color Cardboard{0.80f, 0.60f, 0.36f, 1};  // it lies on the warm stage
  card.folderArt->SetColor(Cardboard);
  Show(card.folderMark.Get(), ofKind);
  if (ofKind) Tint(*card.folderMark, kind.icon, Quelt::Creator::LitStage::Ink);
}

void AssetCards::DressFile(QueltAssetCard& card, const Page& page) {
  const LibraryItem& item = *FileOf(card);
  // Holds id and link, so a replaced file under the same id is dressed anew, while a rename
  // touches only the title.
  const std::string dress = "asset:" + std::to_string(item.id) + "|" + item.fichier;
  QueltChatWords::Typed(card.title.Get(), item.Name());
  if (card.dressedAs != dress) {
    card.dressedAs = dress;
    Icons::Set(card.art.Get(), AssetKind::Of(item.Kind()).art);
    // The old request and picture go before the new one is asked for, or they could land on this
    // card. dressedAs is set already, as BringPicture takes a copy of it.
    QueltLoadQueue::Forget(card.node().Get<Box>());
    Davinci::release(*card.picture);
    card.hasPicture = false;
    card.picture->SetSprite(nullptr).SetColor({1, 1, 1, 1});
    // BringPicture switches the component off for models, videos and audio, so a reused card needs
    // it on again.
    card.picture->SetEnabled(true);
    Show(card.picture.Get(), false);
    ShelfCard::ShowSign(card, true);
    BringPicture(card);
  }
  RefreshFile(card, page);
}

// ---- its picture

void AssetCards::BringPicture(QueltAssetCard& card) {
  const LibraryItem& item = *FileOf(card);
  if (item.fichier.empty()) return;
  Image& picture = *card.picture;
  auto arrived = [&card, dress = card.dressedAs] {
    // A picture may come when the card already stands for something else. The copied key then
    // differs and the answer is dropped; without a sprite the sign stays.
    if (card.dressedAs != dress || !card.picture->sprite()) return;
    card.hasPicture = true;
    Show(card.picture.Get(), true);
    ShelfCard::ShowSign(card, false);
  };
  auto queue = [&card](auto load) {
    QueltLoadQueue::Request(card.node().Get<Box>(), QueltLoadQueue::Job(&card, load));
  };
  switch (item.Kind()) {
    case Kind::Image:
      queue([&picture, arrived, link = item.fichier](Action<> done) {
        auto tell = [arrived, done] {
          arrived();
          done();
        };
        Davinci::get()
            ->load(link)
            .into(picture)
            .asThumbnail(640)
            .setFadeTime(0)
            .withLoadedAction({&picture, tell})
            .withErrorAction(Action<const std::string&>(&picture, [done](const std::string&) { done(); }))
            .start();
      });
      break;
    case Kind::Document:
      // Hands on the pages the item came with; RefreshFile asks TryKnown for them to give the page
      // count.
      QueltPdfLibrary::Remember(item.id, item.pages);
      queue([&picture, arrived, doc = item.id](Action<> done) {
        QueltPdfLibrary::Cover(doc, picture, Action<bool>(&picture, [arrived, done](bool) {
                                 arrived();
                                 done();
                               }));
      });
      break;
    case Kind::Model:
    case Kind::Video:
    case Kind::Audio:
      // Without a stored picture or the file itself there is nothing to draw from. RefreshFile
      // tries again once the file is here.
      if (item.image.empty() && !QueltOnDevice::Has(item.fichier)) break;
      // The node is shown with its component off. RefreshFile takes an enabled component with a
      // sprite as the sign that the picture has come, for no callback is passed here.
      picture.SetEnabled(false);
      Show(&picture, true);
      (*FilePreview::show)(item.fichier, picture, item.Kind());
      break;
    default: break;
  }
}

// ---- what changes by itself

void AssetCards::Refresh(QueltAssetCard& card, const Page& page) {
  if (UploadOf(card)) return RefreshUpload(card);
  if (FileOf(card)) return RefreshFile(card, page);
  if (card.dressedAs == Waiting) {
    // Swings between 0.5 and 1, as the sine runs from -1 to 1.
    const float beat = 0.75f + 0.25f * static_cast<float>(std::sin(4 * Clock::RealTime()));
    card.body->node().Need<Group>().SetAlpha(beat);
  }
}

void AssetCards::RefreshUpload(QueltAssetCard& card) {
  const AssetUpload& upload = *UploadOf(card);
  const auto& colors = Theme().palette;
  const bool failed = upload.state == AssetUpload::Failed;
  Fill(card, failed || upload.state == AssetUpload::Finished ? 1 : upload.progress,
       failed ? colors.danger : colors.accent);
  if (failed)
    Say(card, QueltLoc::Get("assets.status.uploadFailed"), "error", colors.danger);
  else if (upload.state == AssetUpload::Waiting)
    Say(card, QueltLoc::Get("assets.status.waiting"), "cloud_upload", colors.textMuted);
  else
    Say(card, QueltLoc::Get("assets.status.uploading", {Percent(upload.progress)}), "cloud_upload", colors.accent);
}

void AssetCards::RefreshFile(QueltAssetCard& card, const Page& page) {
  const LibraryItem& item = *FileOf(card);
  const Kind kind = item.Kind();
  const AssetKind& look = AssetKind::Of(kind);
  const auto& colors = Theme().palette;
  const bool shelved = !item.fichier.empty() && page.shelf.contains(item.fichier);
  const float progress = CacheSystem::Instance ? CacheSystem::Instance->progressOf(item.fichier) : -1;
  const bool loading = progress >= 0, here = QueltOnDevice::Has(item.fichier);
  QueltOnDevice::Mark(&card.picture->node().parent()->Need<Box>(), here && !loading);
  Show(card.add.Get(), !shelved && !loading);
  if (auto* tip = card.add->node().Get<QueltTooltipTarget>(); tip && tip->key != look.AddKey())
    tip->SetKey(look.AddKey());
  // Read before the next line changes it, so the end of this method can tell whether the state
  // turned and repaint only then.
  const bool flagged = card.flag->node().active();
  Show(card.flag.Get(), shelved);
  Show(card.track.Get(), loading);
  if (loading) Fill(card, progress, colors.accent);
  if ((kind == Kind::Model || kind == Kind::Video || kind == Kind::Audio) && !card.hasPicture) {
    if (card.picture->enabled() && card.picture->sprite()) {
      card.hasPicture = true;
      ShelfCard::ShowSign(card, false, kind == Kind::Model);
    } else if (here && !card.picture->node().active()) {
      // The file came onto the device after the card was dressed, when BringPicture had nothing to
      // draw from. It shows the node this time, so this branch is not taken again.
      BringPicture(card);
    }
  }
  // The first case that fits gives the words: progress comes before all, and in a search the
  // folder matters more than the shelf, the page count or the device.
  if (loading) {
    Say(card, QueltLoc::Get("assets.status.downloading", {Percent(progress)}), "download", colors.accent);
  } else if (page.searching) {
    const std::string folder = item.Folder();
    Say(card, folder.empty() ? look.FolderName() : Text::Replace(folder, "/", " / "), "folder", colors.textMuted);
  } else if (shelved) {
    Say(card, QueltLoc::Get(look.AddedKey()), "home_repair_service", colors.textMuted);
  } else if (kind == Kind::Document) {
    const auto* pages = QueltPdfLibrary::TryKnown(item.id);
    Say(card,
        pages && !pages->empty() ? QueltLoc::Plural("pdf.pages", static_cast<int>(pages->size()), {pages->size()})
                                 : QueltLoc::Get("objects.type.document"),
        "description", colors.textMuted);
  } else if (here) {
    Say(card, QueltLoc::Get("assets.status.onDevice"), "download_done", colors.success);
  } else {
    Say(card, QueltLoc::Get("assets.status.notHere"), "cloud", colors.textMuted);
  }
  if (flagged != shelved) card.page->Paint(card);
}

// ---- how it answers to the pointer

void AssetCards::Paint(QueltAssetCard& card, bool carried, bool dropAllowed) {
  if (!QueltThemes::Current() || !card.plate) return;
  const auto& colors = Theme().palette;
  const bool waits = card.dressedAs == Waiting, marked = card.drop->marked,
             lit = !waits && (card.Over() || card.Held());
  const bool flagged = card.item && card.flag->node().active();
  // The first match wins. A card that may take the drop gets 22 percent accent even while the
  // pointer is over it; a marked one that may not stays plain, and the shelf tint comes last.
  const Color plate = marked && dropAllowed   ? ::Lerp(colors.surface, colors.accent, 0.22f)
                      : marked                ? colors.surface
                      : carried               ? ::Lerp(colors.surface, colors.surfaceSunken, 0.6f)
                      : card.Down() && !waits ? colors.surfaceSunken
                      : lit                   ? colors.surfaceRaised
                      : flagged               ? ::Lerp(colors.surface, colors.accent, 0.12f)
                                              : colors.surface;
  card.plate->SetColor(plate.WithAlpha(1));
  card.edge->SetColor((marked && dropAllowed) || card.Held() ? colors.accent
                      : lit                                  ? colors.borderStrong
                                                             : Color{0, 0, 0, 0});
  // The same alpha that the waiting pulse drives, so painting also sets a pulsing card back to
  // full, or to the faded look of a carried one.
  card.body->node().Need<Group>().SetAlpha(carried ? 0.45f : 1);
}

}  // namespace Quelt::UI
