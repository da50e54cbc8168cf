#pragma once

class Node;

// The gallery's pages, each in a file of its own.
namespace Quelt::UI::Pages {

void Foundations(Node& sheet);
void Buttons(Node& sheet);
void Fields(Node& sheet);
void Choices(Node& sheet);
void Lists(Node& sheet);
void Cards(Node& sheet);
void Messages(Node& sheet);
void Tools(Node& sheet);
void Panels(Node& sheet);
void Questions(Node& sheet);
void Models(Node& sheet);
void Avatar(Node& sheet);

}  // namespace Quelt::UI::Pages
