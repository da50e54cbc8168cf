/*
 * Opens a window where a creator picks one of their stored files of a given type or sends a new
 * one, and hands its link and name to the caller's action. Pick and PickAmbient supply a Kind with
 * texts, endings and size limit; Show builds the window, records the picker in `open` and starts
 * List, whose files Fill turns into buttons. A click on one of them and a finished Upload both end
 * in Choose, which lets go of the window before it calls the action. Since `open` holds a single
 * picker, a new one closes the one before, and work that had to wait must check whether it is
 * still the current one.
 */
#include "app/making/library/CreatorMediaPicker.h"

#include "app/files/downloads/Link.h"
#include "app/files/pictures/CreatorPicture.h"
#include "app/interface/files/QueltFilePicker.h"
#include "app/interface/notices/QueltToasts.h"
#include "app/interface/screen/QueltPhoneSize.h"
#include "app/making/library/MediaLibrary.h"
#include "base/Log.h"
#include "base/Text.h"
#include "base/data/Files.h"

namespace Quelt::Creator {

using Factory = UI::QueltUIFactory;
using Mine = Library::MediaLibrary;
using UI::QueltToasts;
using UI::ToastKind;

namespace {

// At most 20 pages of 200 are read, so a window lists no more than 4000 files.
constexpr int PickerOrder = 29006, PageSize = 200, MostPages = 20;
// 1,048,576 bytes, in 64 bits so that the limits below are multiplied in that width.
constexpr uint64_t MiB = 1 << 20;

PerRun<Own<CreatorMediaPicker>> open;

// Takes off only the last ending: "rain.loop.mp3" becomes "rain.loop". Without a dot, rfind gives
// npos and the whole part stays.
std::string NameOf(std::string_view link) {
  const std::string last = Link::LastPart(link);
  return last.substr(0, last.rfind('.'));
}

}  // namespace

// The list is built once and lives as long as the program, so pickers may keep a pointer to an
// entry.
const CreatorMediaPicker::Kind& CreatorMediaPicker::KindOf(std::string_view type) {
  static const std::vector<Kind> kinds{{"IMG",
                                        "image",
                                        "creator.media.pictures",
                                        "creator.media.noPictures",
                                        "creator.media.upload.picture.tip",
                                        {".png", ".jpg", ".jpeg"},
                                        15 * MiB},
                                       {"AUDIO",
                                        "music_note",
                                        "creator.media.sounds",
                                        "creator.media.noSounds",
                                        "creator.media.upload.sound.tip",
                                        {".mp3", ".wav", ".ogg"},
                                        15 * MiB},
                                       {"VID",
                                        "movie",
                                        "creator.media.films",
                                        "creator.media.noFilms",
                                        "creator.media.upload.film.tip",
                                        {".mp4", ".webm"},
                                        200 * MiB},
                                       {"3D",
                                        "view_in_ar",
                                        "creator.media.models",
                                        "creator.media.noModels",
                                        "creator.media.upload.model.tip",
                                        {".glb"},
                                        200 * MiB},
                                       {"PDF",
                                        "description",
                                        "creator.media.pdfs",
                                        "creator.media.noPdfs",
                                        "creator.media.upload.pdf.tip",
                                        {".pdf"},
                                        50 * MiB}};
  auto found = std::ranges::find(kinds, type, &Kind::type);
  return found == kinds.end() ? kinds.front() : *found;
}

void CreatorMediaPicker::Pick(std::string_view type, Chosen chosen) {
  Show(type, KindOf(type), "QueltMediaPicker", {560, 560}, PickerOrder, std::move(chosen));
}

void CreatorMediaPicker::PickAmbient(Chosen chosen) {
  // A copy of the AUDIO kind with other texts; endings and size limit stay those of sounds. It is
  // static because the picker keeps its address after this call returns.
  static const Kind ambient = [] {
    Kind kind = KindOf("AUDIO");
    kind.titleKey = "zones.ambient.pick.title";
    kind.emptyKey = "zones.ambient.pick.empty";
    kind.tipKey = "zones.ambient.upload.tip";
    kind.listTexts = "zones.ambient.pick";
    kind.sendTexts = "zones.ambient";
    return kind;
  }();
  Show("AUDIO", ambient, "QueltSoundPicker", {520, 520}, PickerOrder - 1, std::move(chosen));
}

// An upload goes on without the window, and keeps the rest until it is done.
void CreatorMediaPicker::Close() {
  // `open` is emptied before the window goes, so a second Close that comes in meanwhile finds
  // nothing and does nothing. The local owner keeps the picker alive until its window is released.
  if (const Own<CreatorMediaPicker> closing = std::exchange(*open, nullptr)) closing->modal_ = nullptr;
}

// Makes the picker and its window. Only the address of `kind` is kept, so it must outlive the
// picker and any upload it started.
void CreatorMediaPicker::Show(std::string_view type, const Kind& kind, std::string name, Vector2 size, int order,
                              Chosen chosen) {
  Close();
  auto picker = Make<CreatorMediaPicker>();
  picker->type_ = type;
  picker->kind_ = &kind;
  picker->chosen_ = std::move(chosen);
  picker->modal_ = CreatorUI::MakeModal(std::move(name), kind.titleKey, size.x, size.y, true, order);
  CreatorModal& modal = *picker->modal_;
  modal.Closing.Listen(Action<>(&CreatorMediaPicker::Close));
  CreatorUI::Hint(*modal.body, picker->ListText(".loading"));
  CreatorUI::Spring(*modal.footer);
  CreatorUI::Button(*modal.footer, picker->SendText(".upload"), ButtonVariant::Secondary, "upload_file",
                    {picker.Get(),
                     [picker = picker.Get()] {
                       UI::QueltFilePicker::ChooseFile(
                           {picker, [picker](const auto& paths) { picker->Upload(paths.front()).Forget(); }}, {}, {},
                           picker->kind_->extensions);
                     }},
                    ControlSize::Medium, kind.tipKey);
  modal.Show(true);
  // Has to come before List, which compares itself with `open`: if it got through without waiting,
  // it would otherwise take itself for closed and leave the loading hint standing.
  open = picker;
  picker->List().Forget();
}

// ---- the files there are

Task<> CreatorMediaPicker::List() {
  bool failed = false;
  for (int page = 1; !failed && page <= MostPages; ++page) {
    Reading<Library::LibraryPage> answer = co_await Mine::List({.page = page, .limit = PageSize, .type = type_});
    failed = !answer;
    if (failed) break;
    for (const Library::LibraryItem& file : answer->data) {
      if (!file.fichier.empty())
        files_.push_back({file.fichier, file.titre, file.titre.empty() ? NameOf(file.fichier) : file.titre});
    }
    if (!answer->pagination || !answer->pagination->hasNext) break;
  }
  // The window may have been closed or replaced during the wait; modal_ is null then and must not
  // be touched.
  if (!(*open == this)) co_return;
  CreatorUI::Clear(*modal_->body);
  // What arrived before a failure is still offered. If the third page fails after two full ones,
  // this hint stands above the 400 files already read.
  if (failed && !files_.empty()) CreatorUI::Hint(*modal_->body, "list.offline.some");
  if (failed && files_.empty())
    CreatorUI::Hint(*modal_->body, ListText(".failed"));
  else if (files_.empty())
    CreatorUI::Hint(*modal_->body, kind_->emptyKey);
  else
    Fill();
}

void CreatorMediaPicker::Fill() {
  // Long lists get a search box, which shows and hides the buttons in shown_ instead of building
  // them again. It is added first, so it stands above both the rows and the picture grid.
  if (CreatorUI::IsLong(files_.size())) {
    CreatorUI::SearchBox(*modal_->body, {this, [this](const std::string& typed) {
                                           for (const auto& [words, node] : shown_) {
                                             if (node) node->SetActive(CreatorUI::Finds(words, typed));
                                           }
                                         }});
  }
  if (type_ == "IMG") return AddPictures(*modal_->body);
  for (const File& file : files_) {
    // The file is copied into the action, so the button does not depend on files_ staying as it
    // is.
    QueltButton& row = CreatorUI::Button(*modal_->body, "", ButtonVariant::Secondary, kind_->icon,
                                         {this, [this, file] { Choose(file.link, file.name); }});
    row.node().name = "File";
    // A row shows the title, or the whole link where there is none, and is searched by the same
    // words. Choose still gets the shorter name.
    const std::string& words = file.title.empty() ? file.link : file.title;
    // Titles are typed by people, so tags in them are shown as they are and not read as
    // formatting.
    row.label->SetText(words).SetTags(false).SetOverflow(Overflow::Ellipsis).SetAlign(AlignX::Left, AlignY::Middle);
    Factory::Size(*row.label, -1, -1, 1).SetMinWidth(10);
    Factory::FillWidth(row);
    shown_.emplace_back(words, row.node());
  }
}

void CreatorMediaPicker::AddPictures(Node& list) {
  const bool phone = UI::QueltPhoneSize::IsPhone();
  Box& grid = CreatorUI::Grid(list, "Grid", phone ? Vector2{200, 164} : Vector2{156, 142}, 10);
  for (const File& file : files_) {
    QueltButton& cell = CreatorUI::Button(grid, "", ButtonVariant::Secondary, "",
                                          {this, [this, file] { Choose(file.link, file.name); }}, ControlSize::Large);
    cell.node().name = "File";
    if (auto* fitter = cell.node().Get<ContentFitter>()) DestroyNow(*fitter);  // the grid says how large it is
    Box& frame = Factory::Rect(cell, "Thumb");
    CreatorUI::Loose(frame);
    // On a 156 by 142 cell the picture gets 140 by 102. Moved up by 12, it leaves 8 above and 32
    // below, where the name takes the strip from 6 to 30.
    frame.SetAnchors({0, 0}, {1, 1}).SetAnchoredPosition({0, 12}).SetSizeDelta({-16, -40});
    CreatorPicture::Show(frame, file.link, {.icon = 28, .longest = 320});
    Label& name = *cell.label;
    name.SetText(file.name).SetTags(false).SetWrap(false).SetOverflow(Overflow::Ellipsis).SetSize(phone ? 17 : 13);
    CreatorUI::Loose(name);
    name.box().SetAnchors({0, 0}, {1, 0}).SetPivot({0.5f, 0}).SetAnchoredPosition({0, 6}).SetSizeDelta({-16, 24});
    shown_.emplace_back(file.name, cell.node());
  }
}

// Ends the picker and reports the choice. The window is released and picked_ is set before the
// action runs, so the action can open another picker, and an upload still under way will not
// report a second time.
void CreatorMediaPicker::Choose(const std::string& link, const std::string& name) {
  // `open` may be the last owner; without this one the picker could be destroyed two lines further
  // on, before chosen_ is called.
  Own<CreatorMediaPicker> keep(this);
  // After an upload, another picker may be open by now, and that one has to stay.
  if (*open == this) open = nullptr;
  modal_ = nullptr;
  picked_ = true;
  chosen_(link, name);
}

// ---- a new one

Task<> CreatorMediaPicker::Upload(std::string path) {
  const std::string name = Link::LastPart(path);
  const uint64_t size = Files::Size(path);
  // The limit itself is still allowed: a picture of 15,728,640 bytes passes, one byte more does
  // not. Empty files are turned away as well, before anything is sent.
  if (size == 0 || size > kind_->most) {
    const bool large = kind_->type == "VID" || kind_->type == "3D";
    QueltToasts::ShowKey(SendText(large ? ".tooBigFilm" : ".tooBig"), ToastKind::Error);
    co_return;
  }
  QueltToasts::ShowKey(SendText(".uploading"));
  const Reading<Library::LibraryItem> stored = co_await Mine::Add({name, path}, "", "");
  if (!stored) {
    Log::Warning("[CreatorMediaPicker] " + name + " was not sent: " + stored.why);
    QueltToasts::ShowKey(SendText(".uploadFailed"), ToastKind::Error);
    co_return;
  }
  QueltToasts::ShowKey(SendText(".uploaded"), ToastKind::Success);
  // If a file from the list was chosen during the upload, the new one is only stored. Closing the
  // window does not set picked_, so the upload then still reports its link. The name comes from
  // the file on the device, not from the stored link.
  if (!picked_) Choose(stored->fichier, NameOf(name));
}

}  // namespace Quelt::Creator
