#include "LibMain/WinMain.h"

int main(int count, char** words) { return WinMain({words + 1, words + count}); }
