#pragma once
#include "app/backend/client/QueltCreatorApi.h"
#include "app/making/portal/FilePickerManager.h"
#include "app/making/portal/PortalStatus.h"
#include "app/making/portal/QueltFormVisibility.h"
#include "base/Task.h"
#include "engine/interface/controls/TextField.h"
#include "engine/interface/graphics/Image.h"

class TPAllInterfacesManager;

// The base of the forms for spaces and scenes: title, description, a picture, who may see it, and a line that says how
// it stands.
class PortalForm : public Component {
 public:
  static constexpr int TitleLimit = 100, DescriptionLimit = 2000;
  Ref<TextField> title, description;
  Ref<Label> heading, createBtnTxt;
  Ref<Label> imageTextPath;  // the name of the chosen picture
  Ref<Button> selectImgBtn, returnBtn, createBtn;
  Ref<FilePickerManager> filePickerManager;
  Ref<PortalStatus> errorTxt;
  Ref<Group> thisUI;
  Ref<Image> displayImage;
  Ref<TPAllInterfacesManager> windowsManager;
  Ref<Quelt::Approval::QueltFormVisibility> who;
  std::string choosenImagePath;  // empty when none was chosen

  void SetError(std::string_view text);
  void HearTitle(const std::string& text);  // says when it can't be longer
  void OnClickSelectFile();
  Task<> OnFinishSelectImage(std::string path);
  void OnProgressUpload(float fraction, uint64_t bytes);
  void Opened() { before_ = Written(); }  // what changes from now on is the person's

  void OnCreate() override;

 protected:
  virtual std::string Written() const;
  bool IsChanged() const { return node().active() && before_ && *before_ != Written(); }
  template <class Form>
  void Bind(Form* form, void (Form::*send)(), void (Form::*back)()) {
    for (const Ref<Button>& button : {createBtn, returnBtn, selectImgBtn}) button->clicked.Clear();
    createBtn->clicked.Listen(form, send);
    returnBtn->clicked.Listen(form, back);
    selectImgBtn->clicked.Listen(form, &PortalForm::OnClickSelectFile);
  }
  void Words(std::string_view headingKey, std::string_view submitKey);
  void ClearCommon();
  void ShowCover(const std::string& link);  // of what is being changed
  // Marks missing words where they belong. Words that can be made up aren't asked for.
  bool CheckWords();
  static std::string UsualPicture();  // of what has none of its own
  bool CheckWho();
  bool Mark(const Ref<TextField>& field, const std::string& problem);
  bool Refuse(std::string_view key);
  bool PictureIsThere();  // unless none was chosen; says so when it can no longer be read
  enum class Form : uint8_t { New, Changed };
  // Sends the form with its picture. The line tells how far it is while `current` holds.
  Task<QueltCreatorApi::Answer> Upload(Form form, std::string route, std::string record, std::function<bool()> current);
  void Sending(bool sending);
  // Unchanged fields aren't sent: others may have changed them since.
  static void LeaveOut(std::optional<std::string>& field, std::string_view was) {
    if (field == was) field.reset();
  }
  // An answer was lost or bad. The backend may have done it all the same, so the next attempt sends everything.
  bool unsure_ = false;
  bool hasPicture_ = false;  // somebody chose it

 private:
  Task<bool> SaveNow();
  std::optional<std::string> before_;  // none while nobody has it open
  void ShowFileName(const std::string& name);
  void Selected(const std::string& path) { OnFinishSelectImage(path).Forget(); }
  int picked_ = 0;  // the last one counts
};
