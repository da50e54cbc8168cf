/*
 * Runs the form in which a space is made or changed. Whether updateTPData is set decides between
 * the two: SendAll then sends either a whole new space or only the fields that differ. The
 * categories are fetched alongside and may come after the fields were filled, so a chosen category
 * is held by its id until then. sent_ numbers the requests, and both a new opening and a new
 * sending make earlier answers outdated. After a new space was made, the form for its first scene
 * follows at once.
 */
#include "app/making/portal/MyTPCreator.h"

#include "app/backend/access/QueltSceneVisibility.h"
#include "app/backend/client/QueltCreatorApi.h"
#include "app/home/lists/DetailLines.h"
#include "app/home/lists/spaces/TPSLoader.h"
#include "app/interface/kit/QueltLoc.h"
#include "app/interface/screen/DeviceManager.h"
#include "app/making/portal/MySceneCreator.h"
#include "app/making/portal/MyTpLister.h"
#include "app/making/portal/TPAllInterfacesManager.h"
#include "base/Log.h"
#include "base/Numbers.h"
#include "base/Text.h"
#include "engine/scene/Waits.h"

using namespace Quelt::UI;
using Quelt::Approval::QueltSceneVisibility;

// ---- opening

void MyTPCreator::Open(bool making) {
  Words(making ? "spaces.form.submit" : "spaces.form.editTitle", making ? "spaces.form.submit" : "spaces.update");
  Bind(this, making ? &MyTPCreator::OnClickCreateTP : &MyTPCreator::OnClickUpdateTP, &MyTPCreator::OnClickReturn);
  ++sent_;
  unsure_ = false;
  // An answer made outdated by the line above returns before it ends the sending state, so that
  // has to happen here.
  Sending(false);
  node().SetActive(true);
  if (making && DeviceManager::IsDesktop()) title->StartTyping();
  AskForCategories();
  QueltLoc::Changed().Listen(this, &MyTPCreator::AskForCategories);  // their names
  Opened();
}

// Adds the category, the text in the tag field and the finished tags to what the base form
// compares, so that a change in one of them counts as unsaved too.
std::string MyTPCreator::Written() const {
  const std::vector<std::string> words = QueltTagField::On(tags.Get(), MostTags)->Tags();
  return PortalForm::Written() + WriteJson(Json{category_, tags->text(), words});
}

void MyTPCreator::ActivateCreate() {
  updateTPData = nullptr;
  Open(true);
}

void MyTPCreator::ActivateUpdate(const std::shared_ptr<SimpleTP>& space) {
  updateTPData = space;
  title->SetText(space->Titre);
  description->SetText(DetailLines::Plain(space->Description));
  QueltTagField::On(tags.Get(), MostTags)->Set(Text::Split(space->Tags, ","));
  who->ForExisting(QueltSceneVisibility::OfSpace(*space), false, space->player_count.value_or(0));
  ChooseCategory(space->Categorie);
  ShowCover(space->Image);
  // Stays last: Open ends with Opened, and the fields filled above should count as the starting
  // point, not as changes by the user.
  Open(false);
}

void MyTPCreator::ClearAllFields() {
  ClearCommon();
  QueltTagField::On(tags.Get(), MostTags)->Clear();
  ChooseCategory("");
}

void MyTPCreator::OnClickReturn() {
  windowsManager->LeaveForm(Action<>(this, [this] {
    updateTPData = nullptr;
    windowsManager->ShowTpListInterface();
  }));
}

// ---- categories

void MyTPCreator::AskForCategories() {
  // Both an opening and a change of language come here; asking_ keeps a second loop from starting
  // beside the first.
  if (node().active() && !asking_) GetCategories().Forget();
}

// Asked for again until they come, each time after a longer pause.
Task<> MyTPCreator::GetCategories() {
  asking_ = true;
  // The pauses are 1, 2, 4 seconds and so on, up to LongestPause.
  for (float pause = 1;; pause = std::min(pause * 2, LongestPause)) {
    auto reply = co_await QueltCreatorApi::Get<std::vector<TPCategory>>("/scenes/categories");
    if (Ended()) co_return;
    if (reply) {
      categories = *reply;
      SetCategories();
      break;
    }
    Log::Warning("[MyTPCreator] The categories did not come: " + reply.why);
    // With categories from an earlier answer the form stays usable, so the failure only goes to
    // the log.
    if (categories.empty()) SetError(reply.why);
    co_await RealSeconds(pause);
    // The form is gone here, so its members must not be touched. If it was merely closed, the loop
    // is left by the break below and asking_ is reset for the next opening.
    if (Ended()) co_return;
    if (!node().active()) break;  // the next opening asks anew
  }
  asking_ = false;
}

void MyTPCreator::SetCategories() {
  // Asked before ChooseCategory, which may replace an empty id with that of the first category. If
  // the user had changed nothing until then, the new state becomes the starting point; otherwise
  // their changes stay marked as such.
  const bool wasChanged = IsChanged();
  std::vector<std::string> names;
  for (const TPCategory& category : categories) names.push_back(category.categorie);
  categoryDropDown->SetOptions(names);
  categoryDropDown->changed.Listen(
      {this, [this](int place) { category_ = categories[static_cast<size_t>(place)].id; }});
  ChooseCategory(category_);
  if (!wasChanged) Opened();
}

void MyTPCreator::ChooseCategory(const std::string& id) {
  category_ = id;
  // Until the categories come, only the id is kept. SetCategories then calls this again with it.
  if (categories.empty()) return;
  auto found = std::ranges::find(categories, id, &TPCategory::id);
  // An empty or unknown id falls back to the first category.
  if (found == categories.end()) found = categories.begin();
  category_ = found->id;  // what is shown is what is sent
  categoryDropDown->SetQuietly(static_cast<int>(found - categories.begin()));
}

// ---- sending

bool MyTPCreator::CheckFields(bool isUpdate) {
  // Trimmed before the checks, so that what is checked is also what is sent.
  title->SetText(Text::Trim(title->text()));
  description->SetText(Text::Trim(description->text()));
  bool good = CheckWords();
  QueltTagField& words = *QueltTagField::On(tags.Get(), MostTags);
  if (const std::string problem = words.PendingProblem(); !problem.empty()) good = Mark(tags, problem);
  // CheckWho stands first so that it runs even after an earlier problem, and the user sees all of
  // them at once.
  if (!CheckWho() || !good) return false;
  if (categories.empty()) return Refuse("form.noCategories");
  // A space without tags gets the name of its category as its only one.
  if (words.Tags().empty()) words.Set({categoryDropDown->caption->text()});
  if (!isUpdate && choosenImagePath.empty()) choosenImagePath = UsualPicture();
  return true;
}

void MyTPCreator::OnClickCreateTP() {
  if (CheckFields(false)) SendAll();
}

void MyTPCreator::OnClickUpdateTP() {
  if (CheckFields(true)) SendAll();
}

void MyTPCreator::SendAll() {
  if (!PictureIsThere()) return;
  const int see = Numbers::ParseInt(who->Visibility()).value_or(1);
  TPCreation request;
  request.Titre = title->text();
  request.Description = description->text();
  request.Categorie = category_;
  request.Tags = QueltTagField::On(tags.Get(), MostTags)->Tags();
  request.See = see;
  // Without one in it, the space keeps its password, and whoever knew it stays inside.
  if (!who->Asks())
    request.Password = "";
  else if (!who->Password().empty())
    request.Password = who->Password();
  if (!updateTPData) {
    request.Type = "VR";
  } else {
    const SimpleTP& was = *updateTPData;
    request.Id = was.Id;
    // After a failed sending nobody knows what the backend has stored, so everything is sent. Say
    // the title went from "A" to "B" and the answer was lost: if the user goes back to "A", a
    // comparison with the old record would leave the title out, and "B" might stay.
    if (!unsure_) {
      LeaveOut(request.Titre, was.Titre);
      LeaveOut(request.Description, DetailLines::Plain(was.Description));
      LeaveOut(request.Categorie, was.Categorie);
      std::vector<std::string> tagsBefore = Text::Split(was.Tags, ",");
      // "art, music" splits into "art" and " music"; untrimmed, the second would look like a
      // change.
      for (std::string& tag : tagsBefore) tag = Text::Trim(tag);
      if (request.Tags == tagsBefore) request.Tags.reset();
      if (!who->Pending()) request.See.reset();
    }
  }
  Send(std::move(request), ++sent_).Forget();
}

Task<> MyTPCreator::Send(TPCreation request, int turn) {
  Sending(true);
  const auto current = [this, turn] { return turn == sent_; };
  // A request with an Id changes that space, one without makes a new one. Upload also gets a way
  // to ask whether this sending is still the current one.
  const auto reply = co_await QueltCreatorApi::As<TPCreationResult>(
      request.Id ? Upload(Form::Changed, "/tps/Edit", Record::Write(request), current)
                 : Upload(Form::New, "/tps/add", Record::Write(request), current));
  if (Ended() || turn != sent_) co_return;
  Sending(false);
  // Also resets the mark after a success, so the next change sends only the differences again.
  unsure_ = !reply || !reply->Success;
  if (unsure_) {
    Log::Error(request.Id ? "Failed to update TP " : "Failed to create TP ");
    co_return errorTxt->Say(QueltLoc::Get("upload.tpFailed"), PortalStatus::Failed);
  }
  TPSLoader::Outdated();
  if (!request.Id) co_return Created(request, reply->id);
  ClearAllFields();
  windowsManager->ShowTpListInterface();
  // Said by the manager's own text, since this form has just been left.
  windowsManager->errorTxt->Say(QueltLoc::Get("upload.tpUpdated"), PortalStatus::Done, PortalStatus::Moment);
}

// Takes the title from the request because the fields are cleared on the way. It is always set
// there for a new space, as only changes leave fields out.
void MyTPCreator::Created(const TPCreation& request, const std::string& id) {
  SimpleTP space;
  space.Id = id;
  space.Titre = *request.Titre;
  space.See = std::to_string(request.See.value_or(1));
  ClearAllFields();
  const int number = MyTpLister::Number(space);
  // An Id that yields no usable number can't be given to the scene form, so the list of spaces is
  // shown instead.
  if (number < 1) return windowsManager->ShowTpListInterface();
  // There is nowhere to go yet: it begins with a scene of its name.
  windowsManager->ShowSceneList(space);
  windowsManager->ShowCreateSceneInterface(number);
  windowsManager->createSceneInterface->title->SetText(space.Titre);
  // Called again after the title was filled in, so that leaving the scene form untouched doesn't
  // count as dropping a change.
  windowsManager->createSceneInterface->Opened();
  // Beside the button that comes next.
  windowsManager->createSceneInterface->errorTxt->Say(QueltLoc::Get("upload.tpCreated"), PortalStatus::Done);
}
