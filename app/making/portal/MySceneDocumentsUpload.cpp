/*
 * Shows the files of one scene as rows sorted by kind, and lets the user add and delete them.
 * Activate empties the rows and asks the backend for the scene's files, while a newly chosen file
 * gets its row at once and waits in filesToUpload_ until Send posts the queue from its front. A
 * row's Id tells the two apart: it is empty while the file is only on this device. The requests
 * share turn_, which goes up with each opening and each return; a coroutine that finds it changed
 * after a wait drops its answer.
 */
#include "app/making/portal/MySceneDocumentsUpload.h"

#include <filesystem>

#include "app/backend/client/ApiConnection.h"
#include "app/backend/client/ApiRequest.h"
#include "app/backend/client/QueltCreatorApi.h"
#include "app/files/downloads/Link.h"
#include "app/files/pictures/CreatorPicture.h"
#include "app/files/pictures/QueltLocalImage.h"
#include "app/interface/files/QueltFilePicker.h"
#include "app/interface/kit/QueltChatWords.h"
#include "app/interface/kit/QueltLoc.h"
#include "app/interface/kit/QueltNumbers.h"
#include "app/interface/panels/CreatorUI.h"
#include "app/interface/questions/DeleteQuestion.h"
#include "app/interface/widgets/QueltButton.h"
#include "app/interface/widgets/QueltLayoutFits.h"
#include "app/making/library/preview/QueltThumbnails.h"
#include "app/making/portal/TPAllInterfacesManager.h"
#include "app/network/UnsavedForm.h"
#include "base/Log.h"
#include "base/data/Files.h"
#include "engine/device/Texture.h"
#include "engine/files/Photo.h"
#include "engine/interface/graphics/Masks.h"
#include "engine/scene/Waits.h"

using namespace Quelt::UI;

// An entry's place in this list is the number used everywhere else: for DocumentElement::kind, for
// ChooseFile and as the index into contents. A new kind or another order therefore needs the same
// change in contents.
const std::vector<MySceneDocumentsUpload::Kind>& MySceneDocumentsUpload::Kinds() {
  using Shows = QueltObjectKinds::Kind;
  static const std::vector<Kind> kinds{
      {"3D", "view_in_ar", "files.models", "docs.addModel", {".glb"}, "model/gltf-binary", Shows::Model},
      {"IMG", "image", "files.images", "docs.addImage", {".jpg", ".jpeg", ".png"}, "image/", Shows::Image},
      {"AUDIO", "music_note", "files.audio", "docs.addAudio", {".mp3"}, "audio/", Shows::Audio},
      {"VID", "movie", "files.videos", "docs.addVideo", {".mp4"}, "video/", Shows::Video}};
  return kinds;
}

namespace {

// Only the last extension goes: "chair.v2.glb" becomes "chair.v2".
std::string Stem(const std::string& path) { return std::filesystem::path(path).stem().string(); }

// Of a file that was just chosen. Sounds and films show their kind until they were sent.
Task<> ShowChosen(Ref<DocumentElement> row, Ref<Image> picture, QueltObjectKinds::Kind kind) {
  std::string file;
  if (kind == QueltObjectKinds::Kind::Model) file = co_await QueltThumbnails::Photograph(row->path);
  // A file that can't be read counts as empty. It then fails to decode below, and the icon stays.
  if (kind == QueltObjectKinds::Kind::Image) file = Files::Read(row->path).value_or("");
  Pixels pixels;
  // The row may have been deleted while the model was photographed, so both references are tested
  // before use. Sounds and films get here with nothing to decode and leave as well.
  if (!row || !picture || !Photo::Decode({reinterpret_cast<const uint8_t*>(file.data()), file.size()}, pixels).empty())
    co_return;
  while (std::max(pixels.width, pixels.height) > QueltThumbnails::Size * 2) pixels = pixels.Halved();
  // The longer side is now at most twice QueltThumbnails::Size, so a large photo doesn't become an
  // equally large texture for a small row.
  picture->SetSprite(Make<Sprite>(Make<Texture>(pixels)));
  // Kept so that Send can store it under the file's link, which is known only after the upload.
  if (kind == QueltObjectKinds::Kind::Model) row->photograph = std::move(file);
}

// What is in the file. Until that is known, its kind stands there.
void ShowFile(DocumentElement& row, const MySceneDocumentsUpload::Kind& kind) {
  Node& frame = *row.node().Find("Thumb");
  Image& icon = Quelt::Creator::CreatorUI::Icon(frame, kind.icon, 20);
  icon.pointerTarget = false;
  icon.box().SetAnchors({0.5f, 0.5f}).SetPivot({0.5f, 0.5f}).SetAnchoredPosition({});
  const bool isChosen = QueltLocalImage::IsLocal(row.path);
  // A picture that the backend already has is shown by CreatorPicture alone. One just chosen has
  // no link yet and goes on to ShowChosen, like the other local files.
  if (kind.shows == QueltObjectKinds::Kind::Image && !isChosen)
    return (void)Quelt::Creator::CreatorPicture::Show(frame, row.path, {.longest = 128, .covers = true});
  Image& picture = QueltUIFactory::Rect(frame, "Picture").node().Add<Image>([](Image& made) {
    made.pointerTarget = false;
    made.SetEnabled(false);
  });
  QueltUIFactory::Stretch(picture.box());
  frame.Need<ShapeMask>();
  frame.Add<QueltCoverPlaceholder>([&](QueltCoverPlaceholder& keeper) {
    keeper.cover = picture;
    keeper.mark = icon.node();
  });
  if (isChosen)
    ShowChosen(row, picture, kind.shows).Forget();
  else
    QueltThumbnails::Show(ApiConnection::Instance->Link(row.path), picture, kind.shows);
}

}  // namespace

// ---- opening

void MySceneDocumentsUpload::Activate(const std::shared_ptr<TPScene>& scene) {
  currentScene = scene;
  filesToUpload_.clear();
  // The loop ends only because DestroyNow takes the row out of the children at once. A removal
  // that waited for the end of the frame would keep it going forever.
  for (const Ref<Node>& content : contents) {
    while (!content->children().empty()) DestroyNow(*content->children().back());
  }
  errorTxt->Clear();
  QueltChatWords::Typed(heading.Get(), scene->Titre.value_or(""));
  uploadBtn->clicked.Listen(this, &MySceneDocumentsUpload::Upload);
  returnBtn->clicked.Listen(this, &MySceneDocumentsUpload::Return);
  EnableCanvas(true);
  node().SetActive(true);
  ShowWaiting();
  // The turn goes up before asking, so a list or an upload still under way for the scene shown
  // before can't write into these rows.
  List(++turn_).Forget();
}

// The form counts as changed while it is open and files wait in the queue. Saving it is the same
// sending that the button starts, and its result tells whether the whole queue went.
void MySceneDocumentsUpload::OnCreate() {
  node().Add<UnsavedForm>([this](UnsavedForm& form) {
    form.isChanged = [this] { return node().active() && !filesToUpload_.empty(); };
    form.save = [this] { return Send(turn_); };
  });
}

void MySceneDocumentsUpload::Return() {
  windowsManager->LeaveForm(Action<>(this, [this] {
    // Answers still under way become outdated here, before currentScene is emptied on the next
    // line.
    ++turn_;
    windowsManager->ShowUpdateSceneInterface(std::exchange(currentScene, nullptr));
  }));
}

// Asks every two seconds until an answer comes or the screen is left. Only the first failure is
// told, so the message doesn't come back with each try.
Task<> MySceneDocumentsUpload::List(int turn) {
  constexpr float RetryWait = 2;  // seconds
  for (bool first = true;; first = false) {
    auto reply = co_await QueltCreatorApi::Post<std::vector<TPDocumentsGetResult>>(
        "/documents/getAll", TPDocumentsGet{currentScene->Id.value_or("")});
    if (Ended() || turn != turn_) co_return;
    if (reply) co_return ShowFiles(*reply);
    if (first) errorTxt->Say(reply.why, PortalStatus::Failed, PortalStatus::Moment);
    co_await RealSeconds(RetryWait);
    // This test must stay ahead of the next round, which reads currentScene: Return sets that to
    // null, but raises turn_ first.
    if (Ended() || turn != turn_ || !node().active()) co_return;
  }
}

void MySceneDocumentsUpload::ShowFiles(const std::vector<TPDocumentsGetResult>& files) {
  for (const TPDocumentsGetResult& file : files) {
    auto kind = std::ranges::find(Kinds(), std::string_view(file.type), &Kind::type);
    // Files of a type that Kinds doesn't know get no row.
    if (kind == Kinds().end()) continue;
    const auto place = static_cast<size_t>(kind - Kinds().begin());
    const auto rows = contents[place]->AllBelow<DocumentElement>();
    if (std::ranges::any_of(rows, [&](const auto* row) { return row->Id == file.Id; })) continue;  // sent meanwhile
    AddRow(place, file.titre, file.fichier).Id = file.Id;
  }
}

// Makes the row for both sorts of file. Id stays empty here: ShowFiles fills it in right away, and
// for a chosen file Send does so after the upload. The path has to be set before ShowFile, which
// reads from it whether the file is local.
DocumentElement& MySceneDocumentsUpload::AddRow(size_t kind, const std::string& name, const std::string& path) {
  auto& row = *rowPattern->node().Copy(contents[kind].Get()).Get<DocumentElement>();
  row.node().name = name;
  row.kind = kind;
  row.path = path;
  QueltChatWords::Typed(row.fileName.Get(), name);
  ShowFile(row, Kinds()[kind]);
  row.deleteBtn->clicked.Listen({this, [this, file = Ref<DocumentElement>(row)] { Delete(file).Forget(); }});
  return row;
}

// ---- choosing and sending

void MySceneDocumentsUpload::ChooseFile(size_t kind) {
  // The form is locked while the picker is open. Both callbacks unlock it, so either way of
  // closing the picker leaves it usable.
  EnableCanvas(false);
  QueltFilePicker::ChooseFile(
      {this, [this, kind](const QueltFilePicker::Paths& paths) { Chosen(kind, paths.front()); }},
      {this,
       [this] {
         EnableCanvas(true);
         errorTxt->Say(QueltLoc::Get("docs.cancelled"), PortalStatus::Failed, PortalStatus::Moment);
       }},
      "", Kinds()[kind].extensions);
}

void MySceneDocumentsUpload::Chosen(size_t kind, const std::string& path) {
  EnableCanvas(true);
  filesToUpload_.emplace_back(AddRow(kind, Stem(path), path));
  ShowWaiting();
}

// The button is bright only while there is something to send.
void MySceneDocumentsUpload::ShowWaiting() {
  if (auto* button = uploadBtn->node().Get<QueltButton>())
    button->SetVariant(filesToUpload_.empty() ? ButtonVariant::Secondary : ButtonVariant::Primary);
}

void MySceneDocumentsUpload::Upload() {
  if (filesToUpload_.empty())
    return errorTxt->Say(QueltLoc::Get("docs.needFile"), PortalStatus::Failed, PortalStatus::Moment);
  Send(turn_).Forget();
}

// A sent file leaves the queue at once: after a failure only the rest goes again.
Task<bool> MySceneDocumentsUpload::Send(int turn) {
  // Sends one file after the other and stops at the first failure. The count is taken beforehand
  // because the queue shrinks on the way, and the progress text should keep saying "of 3" until
  // the end.
  EnableCanvas(false);
  const size_t count = filesToUpload_.size();
  bool sent = true;
  for (size_t place = 0; sent && place < count; ++place) {
    const Ref<DocumentElement> row = filesToUpload_.front();
    // A row that no longer exists counts as sent, so it leaves the queue without stopping the
    // rest.
    sent = !row || co_await Send(row, place, count);
    // By now the queue may belong to another scene, so nothing may be erased from it. The form
    // isn't unlocked here either, as Activate does that for the new scene.
    if (Ended() || turn != turn_) co_return false;
    if (sent) filesToUpload_.erase(filesToUpload_.begin());
  }
  EnableCanvas(true);
  ShowWaiting();
  if (sent) errorTxt->Say(QueltLoc::Get("docs.allUploaded"), PortalStatus::Done);
  co_return sent;
}

Task<bool> MySceneDocumentsUpload::Send(Ref<DocumentElement> row, size_t place, size_t count) {
  // Copied, since the row may be destroyed during the upload while the progress text and the log
  // still need them.
  const std::string path = row->path, name = Stem(path);
  const Kind& kind = Kinds()[row->kind];
  const int turn = turn_, done = static_cast<int>(place), all = static_cast<int>(count);
  errorTxt->Say(QueltLoc::Get("docs.uploading", {name, done, all}), PortalStatus::Done);
  std::string why = "the file can't be read";
  if (Files::Exists(path)) {
    std::string mime(kind.mime);
    const std::string ending = std::filesystem::path(path).extension().string();
    // With "image/" and "photo.png" this gives "image/png", while "model/gltf-binary" has no slash
    // at its end and stays as it is. A file without an extension is sent as plain bytes.
    if (mime.ends_with('/')) mime = ending.empty() ? "application/octet-stream" : mime + ending.substr(1);
    const TPDocumentsPost about{currentScene->Id.value_or(""), name, "description", std::string(kind.type), "1"};
    const auto whole = static_cast<double>(Files::Size(path));
    const Action<float> progress(this, [this, turn, name, done, all, whole](float share) {
      if (turn_ != turn) return;
      // While the second of three files is sent, place is 1: the text first says 1 of 3, then 2 of
      // 3 once progress comes in. The percentage is cut, not rounded, so a share of 0.259 shows as
      // 25%.
      errorTxt->Say(QueltLoc::Get("docs.uploading", {name, done + 1, all}) + "\n" + QueltNumbers::Bytes(whole * share) +
                        "/" + QueltNumbers::Bytes(whole) + "(" + std::to_string(static_cast<int>(share * 100)) + "%)",
                    PortalStatus::Done);
    });
    const auto reply = co_await QueltCreatorApi::As<TPDocumentsPostResult>(QueltCreatorApi::Upload(
        {.route = "/documents/add",
         .parts = {{"json", Record::Write(about), "", ""}, {"file", "", Link::LastPart(path), mime, path}},
         .progress = progress}));
    if (Ended() || turn != turn_) co_return false;
    if (reply && reply->success) {
      // The file has arrived even if its row is gone, so this still counts as sent.
      if (row) {
        row->Id = reply->id;
        QueltThumbnails::Store(ApiConnection::Instance->Link(reply->fichier), row->photograph);
      }
      co_return true;
    }
    // The reason goes only to the log; the user is told just the name of the file.
    why = reply ? "refused" : reply.why;
  }
  Log::Error("Failed to upload file " + name + ": " + why);
  errorTxt->Say(QueltLoc::Get("docs.uploadFailed", {name}), PortalStatus::Failed);
  co_return false;
}

// ---- deleting

Task<> MySceneDocumentsUpload::Delete(Ref<DocumentElement> row) {
  if (row->Id.empty()) {  // only chosen so far: nobody has it yet
    // Without this, the next Send would still find the row at its place in the queue.
    std::erase(filesToUpload_, row);
    ShowWaiting();
    row->node().SetActive(false);
    Destroy(row->node());
    co_return;
  }
  const std::string title = QueltLoc::Get("files.deleteTitle"),
                    message = QueltLoc::Get("files.deleteMessage", {Link::LastPart(row->path)});
  // While the question was open, another scene may have been opened and its rows rebuilt. The row
  // is then gone, and nothing is deleted.
  if (!co_await MeansToDelete(title, message) || Ended() || !row) co_return;
  const int turn = turn_;
  EnableCanvas(false);
  // The record that carries a scene's Id in List carries the file's Id here.
  auto reply = co_await QueltCreatorApi::Post<ApiDone>("/documents/delete", TPDocumentsGet{row->Id});
  if (Ended() || turn != turn_) co_return;
  EnableCanvas(true);
  if (!reply || ApiDone::Refused(&*reply)) {
    Log::Error("[MySceneDocumentsUpload] Could not delete a file: " + (reply ? ApiDone::Why(&*reply) : reply.why));
    co_return errorTxt->Say(QueltLoc::Get("docs.deleteFailed"), PortalStatus::Failed, PortalStatus::Moment);
  }
  if (row) DestroyNow(row->node());
  errorTxt->Say(QueltLoc::Get("docs.deleted"), PortalStatus::Done, PortalStatus::Moment);
}
