// Which entries a command means, and which pane has the keyboard.
#pragma once

enum class EntrySource {
    FileList = 0,
    ImageBasket = 1,
    BurnBasket = 2,
    CurrentFolder = 3,
    TreeFolder = 4,    // the current folder of the tree that has the focus
    Listing = 5,       // everything that is shown
    Selection = 6,     // of the pane that has the focus, trees included
    ItemSelection = 7, // the same, but never a folder of a tree
    CompareItem = 8,
    BasketSelection = 9, // like Selection, but the burn basket first
};

enum class FocusPaneId {
    None = -1,
    FolderTree = 0,
    CatalogTree = 1,
    Calendar = 2,
    ImageBasket = 3,
    BurnBasket = 4,
    FileList = 5,
    Search = 6,
    Properties = 7,
    Favorites = 8,
    PrivateFolders = 10,
    OnlineFolderTree = 11,
    OnlineFileList = 12,
    CollectionTree = 16,
    DevelopSettings = 17,
    Other = 100, // a pane that nobody asks for
};
