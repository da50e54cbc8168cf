/*
 * Builds the page of text fields in their various states, then fields with special input, then a
 * small working form. The first two groups are largely filled with fixed samples. The form is a
 * component on its section: Fields gives it the two fields, and its button calls Form::Send, which
 * judges both and shows the errors in place.
 */
#include "app/gallery/Pages.h"
#include "app/gallery/Specimens.h"
#include "app/interface/kit/QueltNumbers.h"
#include "app/interface/widgets/QueltFormNavigation.h"
#include "app/interface/widgets/QueltTagField.h"

namespace Quelt::UI::Pages {

using Factory = QueltUIFactory;

namespace {

// A small form, as people meet it when they sign up.
struct Form final : Component {
  // Filled in by Fields after the component is added; Send uses both without a test.
  Ref<QueltField> name, mail;
  void Send() {
    // Both fields are judged before anything is focused, so both errors can show at once while the
    // focus goes to the first wrong one. With an empty name and the mail maya.example, both show
    // an error and the name is focused.
    bool named = !name->Value().empty(), reachable = mail->Value().find('@') != std::string::npos;
    named ? name->ClearError() : name->ShowErrorKey("gallery.form.noName");
    reachable ? mail->ClearError() : mail->ShowErrorKey("gallery.form.noMail");
    if (!named) return name->Focus();
    if (!reachable) mail->Focus();
  }
};

}  // namespace

void Fields(Node& sheet) {
  Node& states = Specimens::Columns(Specimens::Section(sheet, "states"));
  Node& left = Specimens::Column(states, -1, 20);
  Factory::Field(left, "Empty", "gallery.firstName", "gallery.firstName.hint");
  Factory::Field(left, "Filled", "gallery.space", "").input.SetQuietly("Premiers secours en entreprise");
  Factory::Field(left, "Found", "gallery.search", "gallery.search.hint", false, 0xEF7A);
  Node& right = Specimens::Column(states, -1, 20);
  Factory::Field(right, "Password", "gallery.password", "", true, 0xE899).input.SetQuietly("correct horse");
  QueltFieldRefs wrong = Factory::Field(right, "Wrong", "gallery.mail");
  wrong.input.SetQuietly("maya@");
  // Lets the error go as soon as someone edits, without waiting for a new check.
  wrong.field.clearErrorOnEdit = true;
  wrong.field.ShowErrorKey("gallery.form.noMail");
  QueltFieldRefs off = Factory::Field(right, "Off", "gallery.organisation");
  off.input.SetQuietly("Lycée Marie Curie");
  off.input.SetInteractable(false);

  Node& special = Specimens::Columns(Specimens::Section(sheet, "specialFields"));
  Node& tags = Specimens::Column(special, -1, 8);
  QueltFieldRefs words = Factory::Field(tags, "Tags", "gallery.tags", "gallery.tags.hint");
  QueltTagField::On(&words.input, 4)->Set({"chemistry", "sécurité"});
  Specimens::Caption(tags, "tags.about");
  Node& numbers = Specimens::Column(special, -1, 8);
  QueltFieldRefs number = Factory::Field(numbers, "Number", "gallery.height");
  number.input.SetContent(TextField::Content::Decimal);
  QueltNumbers::AcceptBothSeparators(&number.input);
  number.input.SetQuietly("1.75");
  Specimens::Caption(numbers, "height.about");

  Node& card = Specimens::Section(sheet, "form");
  Specimens::Caption(card, "form.about");
  Form& form = card.Add<Form>();
  Node& fields = Specimens::Columns(card);
  form.name = Factory::Field(Specimens::Column(fields), "Name", "gallery.firstName").field;
  form.mail = Factory::Field(Specimens::Column(fields), "Mail", "gallery.mail").field;
  QueltButton& send = Specimens::Try(Specimens::Row(card), "form.send", {&form, &Form::Send}, ButtonVariant::Primary);
  card.Add<QueltFormNavigation>([&](QueltFormNavigation& way) {
    way.submitButton = Ref<Button>(send);
    // Otherwise opening the page would move the focus down to the form.
    way.focusFirstField = false;
  });
}

}  // namespace Quelt::UI::Pages
