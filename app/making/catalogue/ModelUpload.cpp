/*
 * Holds the one form for sharing a 3D model and sends what was entered to the server. Open shows
 * the form kept in open or builds one, and Configure fills its three lists from the server. Send
 * asks Problem first, then uploads both files with the record, and empties the form if they were
 * taken. Closing the window only hides it, so an upload goes on behind it; busy_ keeps a second
 * one from starting, and modal_ turned null tells Send that the form is gone.
 */
#include "app/making/catalogue/ModelUpload.h"

#include "app/backend/client/ApiRequest.h"
#include "app/backend/client/QueltCreatorApi.h"
#include "app/files/downloads/Link.h"
#include "app/interface/files/QueltFilePicker.h"
#include "app/interface/kit/LocalizedText.h"
#include "app/interface/kit/QueltNumbers.h"
#include "app/interface/notices/QueltToasts.h"
#include "app/interface/panels/TallRow.h"
#include "app/making/library/LibraryNames.h"
#include "base/Log.h"
#include "base/Text.h"
#include "base/data/Files.h"
#include "engine/interface/controls/DropDown.h"
#include "engine/interface/controls/TextField.h"

using namespace Quelt::Creator;
using Quelt::Library::LibraryNames, Quelt::UI::QueltNumbers, Quelt::UI::QueltToasts, Quelt::UI::ToastKind;
using Api = QueltCreatorApi;
using Factory = Quelt::UI::QueltUIFactory;

namespace {

PerRun<Own<ModelUpload>> open;

struct Answer {
  std::optional<bool> success;
  std::string id;
  FIELDS(success, id)
};

}  // namespace

void ModelUpload::Open(Action<> shared) {
  if (ModelUpload* left = open->Get(); left && left->modal_->canvas) {  // as it was left: it may still be sending
    left->shared_ = std::move(shared);
    // language_ stays empty until lists with categories have come, so this also asks again after a
    // failed reading, not just after a change of language.
    if (left->language_ != QueltLoc::Language()) left->Configure().Forget();
    return left->modal_->Show(true);
  }
  auto form = Make<ModelUpload>();
  form->shared_ = std::move(shared);
  form->Build();
  open = form;
  form->Configure().Forget();
}

// Takes the form out of open and then clears modal_, which Send checks after its wait: it ends
// there, with no message and no call of shared_.
void ModelUpload::Close() {
  if (const Own<ModelUpload> closing = std::exchange(*open, nullptr)) closing->modal_ = nullptr;
}

// ---- the form

void ModelUpload::Build() {
  modal_ = CreatorUI::MakeModal("QueltModelUpload", "models.upload.title", 620, 640, false);
  modal_->Closing.Listen(Action<>([] {
    // While it sends, the progress is left standing for when the form is opened again. The form is
    // found through open, which therefore has to be set before the window can be closed.
    if (!(*open)->busy_) (*open)->Say("", ColorRole::TextSecondary);
    (*open)->modal_->Show(false);
  }));
  Node& body = *modal_->body;
  CreatorUI::Hint(CreatorUI::Column(body, "About", 0, {0, 0, 0, 14}), "models.upload.about");
  FileRow("models.upload.model", "models.upload.model.tip", {".glb", ".gltf"}, model_);
  FileRow("models.upload.picture", "models.upload.picture.tip", {".jpg", ".jpeg", ".png"}, picture_);
  name_ =
      CreatorUI::Field(CreatorUI::LabelledRow(body, "models.upload.name"), "models.upload.name.placeholder", "", {});
  name_->limit = 100;
  about_ = CreatorUI::Area(TallRow(body, "models.upload.description"), "models.upload.description.placeholder", "", {});
  about_->limit = 2000;
  auto choice = [&](std::string_view key) -> DropDown& {
    return CreatorUI::Dropdown(CreatorUI::LabelledRow(body, key), {}, 0, {});
  };
  category_ = choice("models.upload.category");
  license_ = choice("models.upload.license");
  access_ = choice("models.upload.access");
  Node& footer = *modal_->footer;
  status_ = CreatorUI::Words(footer, "", TextRole::BodySmall);
  status_->SetWrap(true);
  Factory::Size(*status_, 0, -1, 1);
  send_ = CreatorUI::Button(footer, "models.upload.send", ButtonVariant::Primary, "upload",
                            {this, [this] { Send().Forget(); }});
  modal_->Show(true);
}

// Puts the whole chosen path into path, and only its last part on the button. The listener holds
// path by reference, so it has to be a field of the form, not a local. The labels are gathered in
// chosen_ so that Send can reset them.
ModelUpload::QueltButton& ModelUpload::FileRow(std::string_view key, std::string_view tip,
                                               std::vector<std::string> endings, std::string& path) {
  Box& row = CreatorUI::LabelledRow(*modal_->body, key);
  QueltButton& choose = CreatorUI::Button(row, "models.upload.choose", ButtonVariant::Secondary, "upload_file", {},
                                          ControlSize::Small, tip);
  Factory::FillWidth(choose);
  choose.label->SetTags(false).SetWrap(false).SetOverflow(Overflow::Ellipsis);
  chosen_.push_back(choose.label);
  choose.clicked.Listen({this, [this, endings, &path, label = choose.label] {
                           Quelt::UI::QueltFilePicker::ChooseFile({this,
                                                                   [&path, label](const auto& chosen) {
                                                                     path = chosen.front();
                                                                     Quelt::UI::LocalizedText::Say(label.Get(), "");
                                                                     label->SetText(Link::LastPart(path));
                                                                   }},
                                                                  {}, {}, endings);
                         }});
  return choose;
}

Task<> ModelUpload::Configure() {
  // Noted before the wait: if the language changes meanwhile, language_ gets the old one and the
  // next Open reads the lists anew.
  const std::string language = QueltLoc::Language();
  auto read = co_await QueltCreatorApi::Post<UploadModelConfig>("/modele3ds/config", Json(""));
  if (!category_) co_return;
  if (!read) co_return Log::Warning("[ModelUpload] " + read.why);
  config_ = std::move(*read);
  language_ = config_.categorie.empty() ? "" : language;
  auto fill = [](DropDown& list, const auto& choices, auto text) {
    std::vector<std::string> words;
    for (const auto& one : choices) words.push_back(one.*text);
    // The choice is kept by its place, as the words differ from language to language; a value
    // below 0 becomes the first.
    const int chosen = std::max(list.value(), 0);
    list.SetOptions(words);
    list.SetQuietly(chosen);
  };
  fill(*category_, config_.categorie, &UploadModelConfig::Category::categorie);
  fill(*license_, config_.license, &UploadModelConfig::Choice::text);
  fill(*access_, config_.download, &UploadModelConfig::Choice::text);
}

void ModelUpload::Say(const std::string& words, Quelt::UI::ColorRole colour) {
  if (!status_) return;
  CreatorUI::Tone(*status_, colour);
  status_->SetText(words);
}

void ModelUpload::Busy(bool busy) {
  busy_ = busy;
  if (!send_) return;
  send_->SetInteractable(!busy);
  modal_->body->node().Need<Group>().SetInteractable(!busy);  // the next model would be emptied with this one
}

// ---- sending it

std::string ModelUpload::Problem() const {
  if (model_.empty()) return QueltLoc::Get("models.upload.noModel");
  const uint64_t size = Files::Size(model_);
  // The limit holds for each file by itself. For the picture only the size is looked at here;
  // whether one was chosen follows below.
  if (size == 0 || size > MostBytes || Files::Size(picture_) > MostBytes) return QueltLoc::Get("models.upload.badFile");
  for (auto [field, key] : {std::pair(&name_, "models.upload.name"), {&about_, "models.upload.description"}}) {
    if (Text::Length((*field)->text()) < ShortestWords)
      return QueltLoc::Get("form.error.tooShort", {QueltLoc::Get(key)});
  }
  if (picture_.empty()) return QueltLoc::Get("models.upload.noPicture");
  // Send picks from these lists by index, which can't work with an empty one.
  return config_.categorie.empty() || config_.license.empty() || config_.download.empty()
             ? QueltLoc::Get("models.upload.noChoices")
             : "";
}

Task<> ModelUpload::Send() {
  if (const std::string problem = Problem(); !problem.empty()) {
    Say(problem, ColorRole::Danger);
    if (config_.categorie.empty()) Configure().Forget();
    co_return;
  }
  // Nothing waits between this check and Busy, so two quick presses can't both get through.
  if (busy_) co_return;
  Busy(true);
  const auto chosen = [](const auto& list, const Ref<DropDown>& which) {
    return list[static_cast<size_t>(std::clamp(which->value(), 0, static_cast<int>(list.size()) - 1))].text;
  };
  // The category goes as its place counted from 1, so the first is "1", while the other two go as
  // their text. The server's list must therefore keep the order it came in.
  const Upload3DModel record{.Titre = name_->text(),
                             .Description = about_->text(),
                             .Categorie = std::to_string(std::max(category_->value(), 0) + 1),
                             .Download = chosen(config_.download, access_),
                             .License = chosen(config_.license, license_)};
  const std::string image = Link::LastPart(picture_), model = Link::LastPart(model_);
  // Both files together, without the record. The progress is a share of this: 0.25 of 8 MB reads
  // as 2 MB and 25 percent.
  const auto all = static_cast<double>(Files::Size(model_) + Files::Size(picture_));
  const Api::Answer sent = co_await Api::Upload(
      {.route = "modele3ds/add",
       .parts = {{.name = "json", .data = Record::Write(record)},
                 {.name = "file", .fileName = model, .type = "model/gltf-binary", .path = model_},
                 {.name = "image",
                  .fileName = image,
                  .type = LibraryNames::Mime(LibraryNames::Kind::Image, image),
                  .path = picture_}},
       .progress = {this, [this, all](float share) {
                      Say(QueltLoc::Get("upload.progress", {QueltNumbers::Bytes(all * static_cast<double>(share)),
                                                            QueltNumbers::Bytes(all), static_cast<int>(share * 100)}),
                          ColorRole::TextSecondary);
                    }}});
  if (!modal_) co_return;
  Busy(false);
  const Reading<Answer> answer = Record::Read<Answer>(sent->body);
  // Three things have to hold: no error, a body that can be read, and success not false. An answer
  // that leaves success out counts as taken.
  const bool taken = sent->error.empty() && answer && answer->success.value_or(true);
  const char* outcome = taken ? "models.upload.done" : "models.upload.failed";
  Say(QueltLoc::Get(outcome), taken ? ColorRole::Success : ColorRole::Danger);
  if (!taken) Log::Warning("[ModelUpload] " + model + " was not taken: " + sent->error);
  // The words in the footer of a hidden form can't be seen, so a toast says it too.
  if (!modal_->IsShown()) QueltToasts::ShowKey(outcome, taken ? ToastKind::Success : ToastKind::Warning);
  if (!taken) co_return;
  shared_();
  if (!modal_->IsShown()) {
    // Hidden and done, the form is let go, unless another has taken its place in open. That may
    // end its life, so nothing of it may be touched afterwards.
    if (*open == this) open = nullptr;
    co_return;
  }
  name_->SetQuietly("");
  about_->SetQuietly("");
  // Without paths, Problem stops another press from sending the same model again. The three lists
  // keep their choices.
  model_.clear();
  picture_.clear();
  for (const Ref<Label>& label : chosen_) Quelt::UI::LocalizedText::Say(label.Get(), "models.upload.choose");
}
