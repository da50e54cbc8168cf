/*
 * Runs the form that makes a scene or changes one. ActivateCreate and ActivateUpdate set it up and
 * go through Open; the send button then checks the fields, builds a request and awaits the upload.
 * Success clears the form and returns to the list of scenes, while failure leaves everything in
 * place for another try. `updateData` is the scene being changed, null for a new one. `turn_`
 * rises with each opening and sending, and code that resumes after a wait stops if its own number
 * is no longer the current one.
 */
#include "app/making/portal/MySceneCreator.h"

#include "app/backend/access/QueltSceneVisibility.h"
#include "app/backend/client/ApiConnection.h"
#include "app/backend/client/QueltCreatorApi.h"
#include "app/backend/session/UserData.h"
#include "app/files/pictures/QueltLocalImage.h"
#include "app/home/lists/DetailLines.h"
#include "app/interface/kit/LocalizedText.h"
#include "app/interface/kit/QueltChatWords.h"
#include "app/interface/panels/CreatorUI.h"
#include "app/making/portal/MySceneDocumentsUpload.h"
#include "app/making/portal/TPAllInterfacesManager.h"
#include "base/Numbers.h"
#include "base/data/Assets.h"
#include "base/data/Files.h"
#include "engine/scene/Waits.h"

using namespace Quelt::UI;
using Quelt::Approval::QueltSceneVisibility;

namespace {

struct SceneEnvironementResult {
  std::string identifier, name, image;
  FIELDS(identifier, name, image)
};

}  // namespace

void SceneEnvironementSelection::Init(const std::string& identifier, const std::string& name,
                                      const std::string& picture) {
  id = identifier;
  // Holds the name by copy, since it runs again at every change of language, long after Init has
  // returned.
  const auto say = [this, name] { QueltChatWords::Typed(title.Get(), QueltDefaultNames::Show(name)); };
  say();
  QueltLoc::Changed().Listen(this, say);
  if (!picture.empty() && ApiConnection::Instance)
    ApiConnection::Instance->getCachedImage(picture, imageBackground.Get(), nullptr, {}, 640);
}

// ---- opening

void MySceneCreator::Open(bool making) {
  Words(making ? "levels.create" : "levels.form.editTitle", making ? "levels.form.create" : "levels.update");
  Bind(this, making ? &MySceneCreator::OnClickCreateScene : &MySceneCreator::OnClickUpdateScene,
       &MySceneCreator::OnClickReturn);
  ClearEnvironementContent();
  environementsInterface->SetActive(making);
  editResourcesBtn->node().SetActive(!making);
  editResourcesBtn->clicked.Listen(this, &MySceneCreator::OnClickEditResources);
  // Replies still under way for an earlier opening or sending are ignored from here on.
  ++turn_;
  unsure_ = false;
  Sending(false);
  node().SetActive(true);
  Opened();
}

std::string MySceneCreator::Written() const {
  // Picking other surroundings counts as a change to the form, even if no word was typed.
  return PortalForm::Written() + (latestEnvironemntSelected ? latestEnvironemntSelected->id : "");
}

void MySceneCreator::ActivateCreate(int space, bool isHidden) {
  currentTpId = space;
  updateData = nullptr;
  who->node().SetActive(true);
  who->ForNew(isHidden ? QueltSceneVisibility::SceneUnlisted : "");
  Open(true);
  // Has to follow Open, which empties the list and raises `turn_`; a number taken before would be
  // outdated at once.
  GetEnvironements(turn_).Forget();
}

void MySceneCreator::ActivateUpdate(const std::shared_ptr<TPScene>& scene) {
  updateData = scene;
  // A missing or unreadable id becomes -1, which CheckFields turns down, so such a form can't be
  // sent.
  currentTpId = Numbers::ParseInt(scene->IdTPS.value_or("")).value_or(-1);
  who->node().SetActive(QueltSceneVisibility::SceneSupported(*scene));
  who->ForExisting(QueltSceneVisibility::OfScene(*scene), QueltSceneVisibility::IsProtected(*scene),
                   scene->player_count.value_or(0));
  title->SetText(scene->Titre.value_or(""));
  description->SetText(DetailLines::Plain(scene->Description.value_or("")));
  ShowCover(scene->Image.value_or(""));
  Open(false);
}

void MySceneCreator::OnClickReturn() {
  windowsManager->LeaveForm(Action<>(this, [this] {
    // Runs only once LeaveForm lets the person go. Until then the space and the scene stay set, so
    // the form can still be used.
    const int space = std::exchange(currentTpId, -1);
    updateData = nullptr;
    windowsManager->ShowSceneList(space);
  }));
}

void MySceneCreator::OnClickEditResources() {
  if (!updateData) return;
  // The action shares ownership of the scene, so it doesn't depend on what `updateData` holds by
  // then.
  windowsManager->LeaveForm(
      Action<>(this, [this, scene = updateData] { windowsManager->ShowSceneUploadDocuments(scene); }));
}

// ---- what it begins with

void MySceneCreator::ClearEnvironementContent() {
  Quelt::Creator::CreatorUI::Clear(*environementsContent);
  // The entry that it pointed to has just been cleared away.
  latestEnvironemntSelected = nullptr;
}

Task<> MySceneCreator::GetEnvironements(int turn) {
  // Tries again after a failure, with a pause in between, until the list arrives, the user data is
  // gone, or the form is closed or opened anew. The checks stand directly after each wait, before
  // any member is used.
  while (UserData::Instance) {
    auto reply =
        co_await QueltCreatorApi::Post<std::vector<SceneEnvironementResult>>("/UnityEnvironments/getAll", Json(""));
    if (Ended() || turn != turn_) co_return;
    if (reply) {
      // The entry for no surroundings comes first and is chosen at once, so a scene can be sent
      // without picking any.
      SceneEnvironementSelection& none = AddEnvironement();
      LocalizedText::Say(none.title.Get(), "levels.form.noEnvironment");
      QueltLocalImage::Show(PictureOf(""), none.imageBackground).Forget();
      OnSelectEnvironement(none);
      for (const SceneEnvironementResult& each : *reply) AddEnvironement().Init(each.identifier, each.name, each.image);
      co_return;
    }
    Log::Warning("Failed to get environements: " + reply.why);
    co_await RealSeconds(RetryWait);
    if (Ended() || turn != turn_ || !node().active()) co_return;
  }
}

SceneEnvironementSelection& MySceneCreator::AddEnvironement() {
  auto& entry = *prefabEnvironement->node().Copy(environementsContent.Get()).Get<SceneEnvironementSelection>();
  entry.SetSelectedVisual(false);
  entry.node().Get<Button>()->clicked.Listen(
      {this, [this, picked = Ref<SceneEnvironementSelection>(entry)] { OnSelectEnvironement(*picked); }});
  return entry;
}

void MySceneCreator::OnSelectEnvironement(SceneEnvironementSelection& entry) {
  if (latestEnvironemntSelected) latestEnvironemntSelected->SetSelectedVisual(false);
  latestEnvironemntSelected = entry;
  entry.SetSelectedVisual(true);
  // The cover follows the surroundings until the form has a picture of its own.
  if (!hasPicture_) ShowCover(PictureOf(entry.id));
}

void MySceneCreator::SetSelectedEnvironementByName(std::string_view identifier) {
  for (auto* entry : environementsContent->AllBelow<SceneEnvironementSelection>(false)) {
    if (entry->id == identifier) OnSelectEnvironement(*entry);
  }
}

// ---- sending

bool MySceneCreator::CheckFields() {
  // Kept in a variable so that both checks run: joined directly with &&, a failure of the first
  // would skip the second.
  const bool said = CheckWords();
  return CheckWho() && said && currentTpId >= 0;
}

// Without a picture of its own, a scene shows where it plays. An empty place is open ground.
std::string MySceneCreator::PictureOf(const std::string& surroundings) {
  // "forest" looks for catalogue/covers/forest.webp and an empty id for empty.webp. If that file
  // doesn't exist, the usual picture stands in.
  const std::string path =
      Assets::Path("catalogue/covers/" + (surroundings.empty() ? "empty" : surroundings) + ".webp");
  return Files::Exists(path) ? path : UsualPicture();
}

// Without a password in it, the scene keeps the one that it has; a null takes it away.
void MySceneCreator::Apply(SceneCreation& request, bool hadPassword) const {
  // The part about visibility is hidden for scenes that don't support it; the request then
  // mentions neither visibility nor password.
  if (!who->node().active()) return;
  request.Visibility = who->Visibility();
  if (who->Visibility() == QueltSceneVisibility::ScenePrivate) return;
  // A typed password is sent. If one is asked for but the field is blank, nothing is sent and the
  // old one stays. If none is asked for, null goes out, but only where there may be one to take
  // away.
  if (who->Asks() && !who->Password().empty())
    request.Password.emplace(who->Password());
  else if (!who->Asks() && hadPassword)
    request.Password.emplace(std::nullopt);
}

SceneCreation MySceneCreator::Request() const {
  SceneCreation request;
  request.idTp = std::to_string(currentTpId);
  request.Titre = title->text();
  request.Environnement = "1";
  request.Description = description->text();
  return request;
}

void MySceneCreator::OnClickCreateScene() {
  if (!CheckFields()) return;
  // Nothing is chosen while the list of surroundings hasn't arrived.
  if (!latestEnvironemntSelected) return (void)Refuse("form.noEnvironments");
  // The cover of the surroundings becomes the picture to upload, so it has to be set before the
  // check for a picture.
  if (!hasPicture_) choosenImagePath = PictureOf(latestEnvironemntSelected->id);
  if (!PictureIsThere()) return;
  SceneCreation request = Request();
  request.environnementUnity = latestEnvironemntSelected->id;
  Apply(request, false);
  Send(std::move(request), ++turn_).Forget();
}

void MySceneCreator::OnClickUpdateScene() {
  if (!CheckFields()) return;
  if (!PictureIsThere()) return;
  SceneCreation request = Request();
  // The id is what makes Send take the way for changes instead of the one for new scenes.
  request.Id = updateData->Id;
  request.Environnement.reset();
  // Texts are compared with the saved ones, the description in the plain form that the field was
  // filled with. After a failed sending it isn't certain what was saved, so both go out in full.
  if (!unsure_) {
    LeaveOut(request.Titre, updateData->Titre.value_or(""));
    LeaveOut(request.Description, DetailLines::Plain(updateData->Description.value_or("")));
  }
  // After a failure a password may or may not be there, so it is treated as present and a null is
  // sent if none is wanted.
  if (unsure_ || who->Pending()) Apply(request, unsure_ || who->HadPassword());
  Send(std::move(request), ++turn_).Forget();
}

Task<> MySceneCreator::Send(SceneCreation request, int turn) {
  Sending(true);
  const auto current = [this, turn] { return turn == turn_; };
  const auto reply = co_await QueltCreatorApi::As<TPCreationResult>(
      request.Id ? Upload(Form::Changed, "/scenes/edit", Record::Write(request), current)
                 : Upload(Form::New, "/scenes/add", Record::Write(request), current));
  // An outdated reply changes nothing here, neither the form nor the list.
  if (Ended() || turn != turn_) co_return;
  Sending(false);
  // No reply counts like a refusal: the next try to save changes then sends everything.
  unsure_ = !reply || !reply->Success;
  if (unsure_) {
    Log::Error("Failed to upload");
    co_return errorTxt->Say(QueltLoc::Get("upload.failed"), PortalStatus::Failed);
  }
  // Has to come before ClearAllFields, because Note still reads the picture and the password
  // setting from the form.
  if (request.Id)
    Note(request);
  else
    (*Made)();
  ClearAllFields();
  windowsManager->ShowSceneList(currentTpId);
  // Said on the window's own line, since the form has just given way to the list.
  windowsManager->errorTxt->Say(QueltLoc::Get("upload.done"), PortalStatus::Done, PortalStatus::Moment);
}

// Who comes back from the scene's files finds here what was saved.
void MySceneCreator::Note(const SceneCreation& saved) {
  if (!updateData) return;
  // What the request left out hasn't changed, so the scene keeps its value.
  if (saved.Titre) updateData->Titre = saved.Titre;
  if (saved.Description) updateData->Description = saved.Description;
  if (hasPicture_) updateData->Image = choosenImagePath;
  if (!saved.Visibility) return;
  updateData->Visibility = *saved.Visibility;
  // The same rule as in Apply: a private scene has no password, whatever the form still says.
  updateData->Protected = *saved.Visibility != QueltSceneVisibility::ScenePrivate && who->Asks();
}
