// The button in the caption bar of each window that tells who is signed in to the online storage, and lets people sign
// in and out. It is there as long as the program knows an address.
#pragma once

class CModeFrameWnd;

void AddAccountButton(CModeFrameWnd& frame);
void UpdateAccountButtons(); // the address may have changed
