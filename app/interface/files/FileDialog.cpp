/*
 * Builds the window, fills it with a FolderView and answers the request through one of two
 * actions, chosen or dropped. Open stores the request, builds the parts and shows a first folder.
 * From then on the view reports marks and openings: marks lead through Picked to Judge, which sets
 * the confirm button and the note, and an opened folder leads back to Show. Finish and Drop are
 * the two ways out, and both give up the window before they call back.
 */
#include "app/interface/files/FileDialog.h"

#include <algorithm>

#include "app/interface/focus/QueltField.h"
#include "app/interface/focus/QueltHoldsFocus.h"
#include "app/interface/kit/LocalizedText.h"
#include "app/interface/kit/QueltIconSprites.h"
#include "app/interface/kit/QueltMotion.h"
#include "app/interface/screen/QueltFingerSize.h"
#include "app/interface/screen/QueltOverlay.h"
#include "app/interface/widgets/QueltButtonGround.h"
#include "app/interface/widgets/QueltDialogFrame.h"
#include "app/interface/widgets/QueltSmallWidgets.h"
#include "base/Only.h"
#include "base/PerRun.h"
#include "base/Text.h"
#include "engine/input/Keyboard.h"

namespace fs = std::filesystem;

namespace Quelt::UI {

using Factory = QueltUIFactory;

namespace {
Only<FileDialog> openDialog;
// Where the next dialog starts if its request names no folder that can be used.
PerRun<std::string> lastFolder;
}  // namespace

bool FileDialog::IsOpen() { return bool(openDialog.Get()); }

void FileDialog::Open(Request request) {
  // The earlier question gets its dropped action before the new window is made.
  if (openDialog.Get()) openDialog.Get()->Drop();
  Canvas& canvas = MakeOverlay("FileDialog", CanvasOrder);
  QueltFingerSize::On(canvas);
  FileDialog& dialog = canvas.node().Add<FileDialog>();
  openDialog = dialog;
  dialog.node().Add<QueltHoldsFocus>().escape = {&dialog, &FileDialog::Drop};
  // Request and places must be set before Build, which reads both.
  dialog.request_ = std::move(request);
  dialog.places_ = QueltFilePicker::Places();
  // Sample pictures are offered just for opening, and where ".png" is among the endings asked for.
  if (!dialog.request_.save && std::ranges::count(dialog.request_.extensions, ".png"))
    dialog.places_.push_back(QueltFilePicker::SamplePictures());
  dialog.Build();
  // Set after Build, which makes the two controls. Typing a name comes first when saving, the list
  // when opening.
  dialog.node().Get<QueltHoldsFocus>()->first =
      dialog.request_.save ? Ref<Control>(dialog.name_) : Ref<Control>(dialog.view_);
  std::error_code error;
  // The first of these that is a folder wins: the one asked for, the last one shown, the first
  // place. The list holds copies, so Show may write lastFolder meanwhile.
  for (const std::string& folder :
       {dialog.request_.folder, *lastFolder, dialog.places_.empty() ? "/" : dialog.places_.front().path}) {
    if (!folder.empty() && fs::is_directory(folder, error)) return dialog.Show(folder);
  }
  dialog.Show("/");
}

void FileDialog::OnResized() {
  constexpr float Beside = 16;
  Vector2 room = node().Get<Box>()->size();
  // Leaves 16 free on each side: on 800 by 600 the card becomes 768 by 568. The component exists
  // before its card does, hence the question.
  if (card_) card_->SetSize({std::min(1040.0f, room.x - 2 * Beside), std::min(680.0f, room.y - 2 * Beside)});
}

void FileDialog::Build() {
  Image& dim = QueltDialogFrame::Veil(node(), "Dim");
  Box& card = QueltDialogFrame::Card(node(), "Card", {1040, 680}, &QueltLift::Dialog);
  card_ = card;
  // Fitted before OnResized, which reads the size of this node.
  node().Get<Canvas>()->Fit();
  OnResized();
  dim.node()
      .Add<QueltBackdropDismiss>([&](QueltBackdropDismiss& made) { made.dialog = card; })
      .dismissed.Listen(this, &FileDialog::Drop);
  Factory::Column(card, 0);

  Node& head = Factory::Rect(card, "Head");
  Factory::Row(head, 8, {24, 16, 0, 0});
  Factory::Size(head, -1, 64);
  Factory::Size(Factory::Text(head, "Title", TextRole::Subheading, request_.titleKey, "", Align::MiddleLeft), 0, -1, 1);
  Factory::IconButton(head, "Close", 0xE5CD, "common.close").clicked.Listen(this, &FileDialog::Drop);
  Factory::Divider(card);

  Node& middle = Factory::Rect(card, "Middle");
  Factory::Row(middle, 0, {}, Align::UpperLeft).SetExpand(false, true);
  Factory::Size(middle, -1, -1, 1, 1);
  BuildPlaces(middle);
  Factory::Divider(middle, "Between", true);
  Node& side = Factory::Rect(middle, "Side");
  Factory::Column(side, 8, {16, 10, 12, 0});
  Factory::Size(side, 0, -1, 1);
  Node& path = Factory::Rect(side, "Path");
  Factory::Row(path, 8);
  up_ = Factory::IconButton(path, "Up", 0xE5D8, "picker.up");
  up_->clicked.Listen(this, &FileDialog::Up);
  where_ = Factory::Text(path, "Where", TextRole::BodyStrong, "", "", Align::MiddleLeft);
  where_->SetTags(false).SetWrap(false).SetOverflow(Overflow::Ellipsis);
  Factory::Size(*where_, 0, -1, 1);
  view_ = FolderView::Make(side);
  Factory::Size(*view_, -1, 0, 1, 1);
  view_->multiple = request_.multiple;
  if (request_.save) view_->emptyKey = "picker.empty.save";
  view_->marked.Listen(this, &FileDialog::Picked);
  view_->opened.Listen(Action<const std::string&>(this, [this](const std::string& path) {
    std::string opened = path;  // showing it replaces what was clicked
    std::error_code error;
    if (fs::is_directory(opened, error))
      Show(opened);
    else if (!request_.save)
      Finish({opened});  // what replaces a file is the button that says so
  }));
  Factory::Divider(card);
  BuildFoot(card);
  QueltMotion::Rise(&card, 16);
}

void FileDialog::BuildPlaces(Node& parent) {
  Node& list = Factory::Rect(parent, "Places");
  Factory::Column(list, 2, {12, 12, 12, 12});
  Factory::Size(list, 232, -1, 0);
  for (const QueltFilePicker::Place& place : places_) {
    QueltButton& button = Factory::Button(list, place.icon, "", ButtonVariant::Ghost);
    button.node().Get<RowLayout>()->SetPadding({12, 12, 0, 0}).SetSpacing(12).SetAlign(Align::MiddleLeft);
    button.label->SetText(place.name).SetOverflow(Overflow::Ellipsis);
    button.iconImage = QueltIconSprites::Make(button, "Icon", place.icon, 20, {1, 1, 1, 1});
    button.iconImage->node().SetIndex(0);
    button.hoverScale = 0;
    Factory::FillWidth(button);
    QueltButtonGround::Set(button, QueltButtonGround::Kind::Row);
    // The path is copied into the action, so that the button does not depend on the place list.
    button.clicked.Listen({this, [this, path = place.path] { Show(path); }});
    // Same order as places_: Show uses one index for both.
    placeButtons_.push_back(button);
  }
}

void FileDialog::BuildFoot(Node& card) {
  Node& foot = Factory::Rect(card, "Foot");
  Factory::Row(foot, 12, {24, 16, 0, 0});
  Factory::Size(foot, -1, 76);
  // The name field exists just when saving, so name_ stays unset otherwise and Target must not be
  // called then.
  if (request_.save) {
    QueltFieldRefs field = Factory::Field(foot, "Name", "", "picker.name");
    field.field.label->node().SetActive(false);
    Factory::Size(field.input, -1, 44);
    Factory::Size(field.root, 320, -1, 0);
    name_ = field.input;
    name_->limit = 200;
    name_->SetQuietly(request_.fileName);
    name_->changed.Listen(this, &FileDialog::Named);
  }
  note_ = Factory::Text(foot, "Note", TextRole::BodySmall, "", "", Align::MiddleLeft);
  note_->SetTags(false).SetMaxLines(2).SetOverflow(Overflow::Ellipsis);
  Factory::Size(*note_, 0, -1, 1);
  Factory::Button(foot, "Cancel", "common.cancel").clicked.Listen(this, &FileDialog::Drop);
  confirm_ = Factory::Button(foot, "Confirm", request_.buttonKey, ButtonVariant::Primary);
  confirm_->clicked.Listen(this, &FileDialog::Confirm);
}

// Showing a folder clears the marks, and the view's signal leads through Picked to Judge. A typed
// name therefore stays and is judged against the new folder: "a.csv" may be new in one and replace
// a file in the next.
void FileDialog::Show(const std::string& folder) {
  view_->Show(folder, request_.extensions);
  lastFolder = folder;
  std::string name = fs::path(folder).filename().string();
  for (size_t i = 0; i < places_.size(); ++i) {
    placeButtons_[i]->SetSelected(places_[i].path == folder);
    if (places_[i].path == folder) name = places_[i].name;
  }
  // The root has no file name, so its whole path is shown unless a place gives it a name.
  where_->SetText(name.empty() ? folder : name);
  // "/" has no relative part, which turns the button off at the root.
  up_->SetInteractable(fs::path(folder).has_relative_path());
}

void FileDialog::Up() {
  // A copy, since Show replaces the path of the view. From "/a/b" this shows "/a" and makes "b"
  // the current entry.
  const fs::path from = view_->path();
  Show(from.parent_path().string());
  view_->Reveal(from.filename().string());
}

// Gives the path to save to, or an empty one if the name cannot be used. A slash is refused
// because the name must stay in the shown folder, and because joining a path with one that begins
// with a slash drops the first. " plan.csv " in "/home" gives "/home/plan.csv".
std::string FileDialog::Target() const {
  std::string name = Text::Trim(name_->text());
  bool possible = !name.empty() && name != "." && name != ".." && name.find('/') == std::string::npos;
  return possible ? (fs::path(view_->path()) / name).string() : "";
}

void FileDialog::Picked() {
  if (!confirm_) return;  // still being built
  std::vector<std::string> marked = view_->Marked();
  // An empty selection leaves the name as it was typed.
  if (request_.save && !marked.empty()) name_->SetQuietly(fs::path(marked.front()).filename().string());
  Judge();
}

void FileDialog::Judge() {
  std::string note;
  if (request_.save) {
    std::string target = Target();
    std::error_code error;
    // If the question about the file fails, exists answers false and the name counts as new.
    bool replaces = !target.empty() && fs::exists(target, error), folder = replaces && fs::is_directory(target, error);
    confirm_->SetInteractable(!target.empty() && !folder);
    // An existing file can be replaced, but the button then changes its look and words. A folder
    // of that name turns the button off.
    confirm_->SetVariant(replaces && !folder ? ButtonVariant::Danger : ButtonVariant::Primary);
    LocalizedText::Say(confirm_->label.Get(), replaces && !folder ? "picker.replace" : request_.buttonKey);
    if (replaces) note = QueltLoc::Get(folder ? "picker.isFolder" : "picker.replaces");
  } else {
    size_t count = view_->Marked().size();
    confirm_->SetInteractable(count > 0);
    // With one file marked or none, the note lists the endings that are accepted.
    if (count > 1)
      note = QueltLoc::Get("common.count.many", {std::to_string(count)});
    else if (!request_.extensions.empty())
      note = QueltLoc::Get("picker.supported") + " " + Text::Join(request_.extensions, " ");
  }
  note_->SetText(note);
}

void FileDialog::Confirm() {
  if (request_.save) {
    // Worked out again from the field, so an unusable name ends here without an answer.
    if (std::string target = Target(); !target.empty()) Finish({target});
  } else if (auto marked = view_->Marked(); !marked.empty()) {
    Finish(marked);
  }
}

void FileDialog::Finish(const QueltFilePicker::Paths& paths) {
  // Copied first, because request_ belongs to the dialog being destroyed. openDialog is emptied
  // before the call, so the action may open another dialog without dropping this one.
  auto chosen = request_.chosen;
  openDialog = nullptr;
  node().SetActive(false);
  Destroy(node());
  chosen(paths);
}

void FileDialog::Drop() {
  auto dropped = request_.dropped;
  openDialog = nullptr;
  node().SetActive(false);
  Destroy(node());
  dropped();
}

void FileDialog::OnFrame() {
  // The list takes an Enter that opens a folder or a single file. Where several files may be
  // chosen, it leaves Enter on a file to this line.
  if ((Keyboard::WentDown(Key::Enter) || Keyboard::WentDown(Key::PadEnter)) && confirm_->Usable()) Confirm();
}

}  // namespace Quelt::UI
