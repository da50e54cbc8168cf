#pragma once

// Elements that show a film or a document, or can be heard.
void ShowMediaElements();
