/*
 * Declares the function through which rendering joins the program's start.
 */
#pragma once

class Start;

void StartRender(Start& start);
