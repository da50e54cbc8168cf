/*
 * Holds what the forms for spaces and scenes have in common: watching for unsaved changes,
 * choosing a picture, checking the words and uploading. A form is cleared with ClearCommon,
 * filled, and then marked with Opened, which notes its content in before_; from then on Written is
 * compared with that note. The checks return false after showing what is wrong, so that a caller
 * can stop there. Two things guard against late results: picked_ for pictures that are still
 * loading, and the caller's own condition for the progress of an upload.
 */
#include "app/making/portal/PortalForm.h"

#include <filesystem>

#include "app/backend/client/ApiConnection.h"
#include "app/backend/client/ApiRequest.h"
#include "app/files/pictures/QueltLocalImage.h"
#include "app/interface/focus/QueltField.h"
#include "app/interface/kit/LocalizedText.h"
#include "app/interface/kit/QueltNumbers.h"
#include "app/making/portal/TPAllInterfacesManager.h"
#include "app/network/UnsavedForm.h"
#include "base/Text.h"
#include "base/data/Assets.h"
#include "base/data/Files.h"
#include "engine/scene/Waits.h"

using namespace Quelt::UI;

void PortalForm::SetError(std::string_view text) { errorTxt->SetError(text); }

void PortalForm::HearTitle(const std::string& text) {
  // Only while somebody types: text that the program sets, however long, brings no message.
  if (title->typing() && Text::Length(text) >= TitleLimit) SetError(QueltLoc::Get("form.titleFull"));
}

// ---- half-filled

void PortalForm::OnCreate() {
  node().Add<UnsavedForm>([this](UnsavedForm& form) {
    form.isChanged = [this] { return IsChanged(); };
    form.save = [this] { return SaveNow(); };
  });
}

// One string of all fields, so that a change in any of them shows in a single comparison. A form
// with more fields has to override this, or changes in those go unnoticed.
std::string PortalForm::Written() const {
  Json all{title->text(), description->text(), choosenImagePath};
  if (who) all.push_back(Json{who->Visibility(), who->Asks(), who->Password()});
  return WriteJson(all);
}

Task<bool> PortalForm::SaveNow() {
  if (!node().shown()) TPAllInterfacesManager::Choose();  // what is missing is said there
  // Goes the same way as a click, checks included. The loop then waits for as long as Sending
  // keeps the group locked. If a check refuses, the group is never locked, the form still counts
  // as changed, and the answer is false.
  createBtn->Press();
  while (!Ended() && !thisUI->interactable()) co_await NextFrame();
  co_return Ended() || !IsChanged();
}

void PortalForm::Words(std::string_view headingKey, std::string_view submitKey) {
  LocalizedText::Say(heading.Get(), headingKey);
  LocalizedText::Say(createBtnTxt.Get(), submitKey);
}

void PortalForm::ClearCommon() {
  // First of all, so that emptying the fields doesn't count as a change by the person.
  before_.reset();
  // A picture still loading for the earlier opening finds another number and is dropped.
  ++picked_;
  title->SetText("");
  description->SetText("");
  choosenImagePath.clear();
  hasPicture_ = false;
  ShowFileName("");
  errorTxt->Clear();
  if (who) who->ForNew();
  QueltLocalImage::Forget(*displayImage);
  displayImage->SetSprite(nullptr);
}

void PortalForm::ShowCover(const std::string& link) {
  if (QueltLocalImage::IsLocal(link)) return QueltLocalImage::Show(link, displayImage).Forget();  // just saved
  if (!link.empty() && ApiConnection::Instance) ApiConnection::Instance->getCachedImage(link, displayImage.Get());
}

// ---- the picture

void PortalForm::ShowFileName(const std::string& name) {
  imageTextPath->SetText(name);
  imageTextPath->node().SetActive(!name.empty());
}

void PortalForm::OnClickSelectFile() {
  filePickerManager->OnSelectImage.Clear();
  filePickerManager->OnSelectImage.Listen(this, &PortalForm::Selected);
  filePickerManager->ShowFilePicker();
}

Task<> PortalForm::OnFinishSelectImage(std::string path) {
  const int pick = ++picked_;
  const bool shown = co_await QueltLocalImage::Show(path, displayImage);
  // If a second picture is chosen while the first loads, picked_ is 2 when the first, with pick 1,
  // comes back, and it ends here.
  if (Ended() || pick != picked_) co_return;
  if (!shown) co_return SetError(QueltLoc::Get("form.imageUnreadable"));
  ShowFileName(std::filesystem::path(path).filename().string());
  // Set only once the picture could be shown. An unreadable file leaves the earlier choice as it
  // was.
  choosenImagePath = path;
  hasPicture_ = true;
}

bool PortalForm::PictureIsThere() {
  // Looked up again before sending, since the file may have been moved or deleted after it was
  // chosen.
  return choosenImagePath.empty() || Files::Exists(choosenImagePath) || Refuse("form.imageUnreadable");
}

Task<QueltCreatorApi::Answer> PortalForm::Upload(Form form, std::string route, std::string record,
                                                 std::function<bool()> current) {
  Quelt::Creator::ApiRequest request{
      .method = "POST", .route = std::move(route), .parts = {{"json", std::move(record), "", ""}}, .seconds = 0};
  if (!choosenImagePath.empty()) {
    const std::filesystem::path path(choosenImagePath);
    const std::string extension = path.extension().string();
    // For "garden.png" the extension is ".png" and the type becomes "image/png". Without an
    // extension the cut starts at 0, as substr(1) on an empty string would throw.
    request.parts.push_back({.name = "image",
                             .fileName = path.filename().string(),
                             .type = "image/" + extension.substr(extension.empty() ? 0 : 1),
                             .path = choosenImagePath});
  }
  request.progress = {this, [this, current = std::move(current), size = Files::Size(choosenImagePath)](float share) {
                        if (current()) OnProgressUpload(share, size);
                      }};
  // To change something twice does no harm. The same change may be meant again later, after others.
  return form == Form::New ? QueltCreatorApi::Upload(std::move(request)) : QueltCreatorApi::Ask(std::move(request));
}

// ---- what is missing

bool PortalForm::Refuse(std::string_view key) {
  SetError(QueltLoc::Get(key));
  return false;
}

bool PortalForm::Mark(const Ref<TextField>& field, const std::string& problem) {
  if (auto* shown = field->node().Above<QueltField>()) shown->ShowError(problem);
  SetError(problem);
  return false;
}

bool PortalForm::CheckWords() {
  if (Text::Length(title->text()) < 2) return Mark(title, QueltLoc::Get("form.titleShort"));
  // A missing description takes the title: "Garden" with nothing below it is sent as "Garden"
  // twice. It is written into the field, so the person sees it too.
  if (Text::Length(description->text()) < 2) description->SetText(title->text());
  return true;
}

std::string PortalForm::UsualPicture() { return Assets::Path("pictures/terrace.jpg"); }

bool PortalForm::CheckWho() {
  // Whoever hides this part of the form also switches off its check.
  const std::string problem = who && who->node().active() ? who->Problem() : "";
  if (!problem.empty()) SetError(problem);
  return problem.empty();
}

// ---- sending

void PortalForm::Sending(bool sending) { thisUI->SetInteractable(!sending); }

void PortalForm::OnProgressUpload(float fraction, uint64_t bytes) {
  if (bytes == 0) return;  // only words are sent
  const double all = static_cast<double>(bytes);
  // Half of 2000000 bytes reads as 1000000 of 2000000 and 50. The cast cuts off, so 0.999 still
  // gives 99, and 100 appears only at the end.
  errorTxt->Say(QueltLoc::Get("upload.progress", {QueltNumbers::Bytes(all * fraction), QueltNumbers::Bytes(all),
                                                  static_cast<int>(fraction * 100)}),
                PortalStatus::Progress);
}
