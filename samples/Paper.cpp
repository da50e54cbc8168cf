/*
 * Writes a PDF document of two pages by hand, in one of two languages. The small helpers return
 * drawing operators as text, Page joins them into the content of one page, and Paper wraps both
 * pages in numbered objects and closes with the table of where each object begins. Positions are
 * in points from the lower left corner, and what is drawn later covers what came before. Object
 * numbers follow from the order of the calls to `add`, and others refer to them by fixed number,
 * so that order must be kept.
 */
#include "base/Text.h"
#include "samples/Samples.h"

namespace {

// A fill colour stays in force until another is set, so each of these goes before the shapes it is
// for.
constexpr const char *Ink = "0.16 0.20 0.26 rg\n", *Accent = "0.06 0.58 0.51 rg\n", *White = "1 1 1 rg\n";

std::string Number(float value) {
  char text[32];
  std::snprintf(text, sizeof text, "%.2f", static_cast<double>(value));
  return text;
}

// Operands come first and the operator last, as PDF wants: {0, 45} with "l" gives "0.00 45.00 l".
std::string Line(std::initializer_list<float> numbers, const char* does) {
  std::string line;
  for (float number : numbers) line += Number(number) + " ";
  return line + does + "\n";
}

// In the letters of the page's fonts, which have one byte each. Brackets would end the words.
std::string Letters(const std::string& words) {
  std::string letters;
  for (const char32_t letter : Text::Characters(words)) {
    if (letter == U'(' || letter == U')' || letter == U'\\') letters += '\\';
    // For the letters used here, the page's encoding has the same numbers as Unicode below 256, so
    // é becomes the byte E9. The curly apostrophe lies elsewhere, at 92, and other letters become
    // a question mark.
    letters += letter == U'’' ? '\x92' : letter < 256 ? static_cast<char>(letter) : '?';
  }
  return letters;
}

// x and y are where the baseline starts. B and R are the names under which each page lists its
// bold and regular font.
std::string Words(float x, float y, float size, bool bold, const std::string& words) {
  return std::string(bold ? Accent : Ink) + "BT /" + (bold ? "B " : "R ") + Number(size) + " Tf " + Number(x) + " " +
         Number(y) + " Td (" + Letters(words) + ") Tj ET\n";
}

// A hill over the width of the page, as a filled curve.
std::string Hill(float height, float sway, const char* color) {
  return std::string(color) + "0 0 m " + Line({0, height}, "l") +
         Line({200, height + sway, 400, height - sway, 595, height + sway / 2}, "c") + "595 0 l f\n";
}

std::string Disc(float x, float y, float radius, const char* color) {
  // Four curves make the circle, and this share of the radius puts their control points where a
  // quarter looks round: about 17.1 for a radius of 31.
  float round = radius * 0.5523f;
  return color + Line({x + radius, y}, "m") + Line({x + radius, y + round, x + round, y + radius, x, y + radius}, "c") +
         Line({x - round, y + radius, x - radius, y + round, x - radius, y}, "c") +
         Line({x - radius, y - round, x - round, y - radius, x, y - radius}, "c") +
         Line({x + round, y - radius, x + radius, y - round, x + radius, y}, "c") + "f\n";
}

// Holds only pointers, so the texts must outlive it, as literals do.
struct Point {
  const char *sign, *title;
  std::array<const char*, 2> text;
};

// Three words choose a drawing, and anything else is written as it stands. That text doesn't go
// through Letters, so it must hold no brackets or backslashes, and the shift of 8.5 centres just a
// single digit.
std::string Sign(std::string_view sign, float x, float y) {
  std::string drawn = Disc(x, y, 31, Accent) + White;
  if (sign == "play")
    return drawn + Line({x - 9, y - 14}, "m") + Line({x - 9, y + 14}, "l") + Line({x + 15, y}, "l") + "f\n";
  if (sign == "page")
    return drawn + Line({x - 12, y - 16, 24, 32}, "re") + "f\n" + Accent + Line({x - 7, y + 6, 14, 3}, "re") +
           Line({x - 7, y - 1, 14, 3}, "re") + Line({x - 7, y - 8, 9, 3}, "re") + "f\n";
  if (sign == "people")
    return drawn + Disc(x - 10, y + 7, 6, "") + Disc(x + 10, y + 7, 6, "") + Disc(x - 10, y - 9, 9, "") +
           Disc(x + 10, y - 9, 9, "");
  return drawn + "BT /B 30 Tf " + Line({x - 8.5f, y - 10.5f}, "Td") + "(" + std::string(sign) + ") Tj ET\n";
}

std::string Page(const char* title, const char* under, const std::array<Point, 3>& points) {
  // The background comes first, then the hills from high to low, so that each lower one stays
  // visible in front.
  std::string page = "0.97 0.94 0.89 rg\n0 0 595 842 re f\n" + Hill(120, 60, "0.90 0.78 0.62 rg\n") +
                     Hill(80, -50, "0.49 0.69 0.60 rg\n") + Hill(45, 30, Accent) + Words(60, 725, 42, true, title) +
                     Words(60, 686, 19, false, under);
  // Entries stand at 590, 460 and 330. The first has its title at 602 and its lines at 576 and
  // 553.
  float y = 590;
  for (const Point& point : points) {
    page += Sign(point.sign, 91, y) + Words(146, y + 12, 24, true, point.title);
    for (size_t line = 0; line < 2; ++line)
      page += Words(146, y - 14 - 23 * static_cast<float>(line), 17, false, point.text[line]);
    y -= 130;
  }
  return page;
}

}  // namespace

std::string Samples::Paper(bool french) {
  const std::array english{
      Page("Welcome to the studio", "This room is yours to try things out.",
           {{{"play", "Watch together", {"The film on the wall plays for everybody,", "from the same moment on."}},
             {"page", "Turn this page", {"The others see the page that you see,", "and may turn it back."}},
             {"people",
              "Bring somebody along",
              {"Whoever opens this scene meets you here.", "You see and hear each other."}}}}),
      Page("Try things out", "Everything here was placed by somebody.",
           {{{"1", "Spin the globe", {"The words on the wall count its turns.", "Its maker wrote that, as a script."}},
             {"2", "Start the film", {"It begins for everybody.", "Do it again, and it pauses."}},
             {"3", "Go outside", {"The glass door stands open,", "and the garden is yours as well."}}}})};
  const std::array translated{
      Page("Bienvenue au studio", "Cette salle est à vous : essayez tout.",
           {{{"play", "Regarder ensemble", {"Le film au mur passe pour tout le monde,", "au même moment."}},
             {"page",
              "Tourner cette page",
              {"Les autres voient la même page que vous", "et peuvent revenir en arrière."}},
             {"people",
              "Venir à plusieurs",
              {"Qui ouvre cette scène vous rencontre ici.", "Vous vous voyez et vous vous entendez."}}}}),
      Page("À vous d’essayer", "Tout ce qui est ici a été placé par quelqu’un.",
           {{{"1",
              "Faites tourner le globe",
              {"Les mots au mur comptent ses tours.", "Quelqu’un a écrit cela dans un script."}},
             {"2", "Lancez le film", {"Il commence pour tout le monde.", "Recommencez, et il se met en pause."}},
             {"3", "Sortez", {"La porte vitrée est ouverte,", "et le jardin est aussi à vous."}}}})};
  // Both arrays must have the same type for this choice, so each language needs the same number of
  // pages.
  const std::array<std::string, 2>& pages = french ? translated : english;

  std::string file = "%PDF-1.4\n";
  std::vector<size_t> places;
  // Notes the place before writing, then uses the new count as the object's number, so numbers
  // start at 1.
  auto add = [&](const std::string& object) {
    places.push_back(file.size());
    file += std::to_string(places.size()) + " 0 obj\n" + object + "\nendobj\n";
  };
  add("<< /Type /Catalog /Pages 2 0 R >>");
  // The pages are objects 5 and 7, as four objects go before them and each page is followed by its
  // content. Another page needs its number here and a higher count.
  add("<< /Type /Pages /Kids [5 0 R 7 0 R] /Count 2 >>");
  add("<< /Type /Font /Subtype /Type1 /BaseFont /Helvetica /Encoding /WinAnsiEncoding >>");
  add("<< /Type /Font /Subtype /Type1 /BaseFont /Helvetica-Bold /Encoding /WinAnsiEncoding >>");
  for (const std::string& page : pages) {
    // The content comes right after its page: with four objects written, the page becomes 5 and
    // points to 6.
    add("<< /Type /Page /Parent 2 0 R /MediaBox [0 0 595 842] /Resources << /Font << /R 3 0 R /B 4 0 R >> >>"
        " /Contents " +
        std::to_string(places.size() + 2) + " 0 R >>");
    // The length is in bytes and must match exactly. Letters has already made each character a
    // single byte.
    add("<< /Length " + std::to_string(page.size()) + " >>\nstream\n" + page + "endstream");
  }
  // Must be taken before the table is added, as readers find the table by it.
  size_t table = file.size();
  file += "xref\n0 " + std::to_string(places.size() + 1) + "\n0000000000 65535 f \n";
  for (size_t place : places) {
    char line[32];
    // Each entry must be exactly 20 bytes, the space before the line's end included, since readers
    // jump to entries by number. The first object gives 0000000009, just after the header.
    std::snprintf(line, sizeof line, "%010zu 00000 n \n", place);
    file += line;
  }
  return file + "trailer\n<< /Size " + std::to_string(places.size() + 1) + " /Root 1 0 R >>\nstartxref\n" +
         std::to_string(table) + "\n%%EOF\n";
}
