// A Lightroom catalog as real ones are: its columns have no types, and what is missing is NULL.
#pragma once

constexpr const char* LightroomSample = R"(
create table AgLibraryRootFolder (id_local, name, absolutePath, relativePathFromCatalog);
create table AgLibraryFolder (id_local, rootFolder, pathFromRoot);
create table AgLibraryFile (id_local, folder, baseName, extension, originalFilename);
create table Adobe_images (id_local, rootFile, rating, colorLabels, masterImage);
create table AgLibraryCollection (id_local, parent, creationId, name, systemOnly);
create table AgLibraryCollectionImage (collection, image);
create table AgLibraryKeyword (id_local, parent, name);
create table AgLibraryKeywordImage (tag, image);
insert into AgLibraryRootFolder values (1, 'pictures', 'C:/Users/Ann/pictures/', '../pictures/');
insert into AgLibraryFolder values (10, 1, ''), (11, 1, 'below/'), (12, 1, '../../'), (13, 99, 'x/');
insert into AgLibraryFile values (20, 10, 'a', 'JPG', 'IMG_1.jpg'), (21, 11, 'b', 'jpg', 'b.jpg'),
  (22, 10, 'gone', 'jpg', 'a.jpg'), (23, 12, 'secret', 'jpg', ''), (24, 13, 'x', 'jpg', '');
insert into Adobe_images values (30, 20, 3.0, 'Red', null), (31, 20, 5.0, 'Blue', 30), (32, 21, null, '', null);
insert into AgLibraryCollection values (40, null, 'com.adobe.ag.library.group', 'Trips', 0.0),
  (41, 40, 'com.adobe.ag.library.collection', 'Rome', null), (42, null, 'com.adobe.ag.library.collection', 'Quick', 1.0),
  (43, null, 'com.adobe.ag.library.smart_collection', 'Fives', 0.0),
  (44, 45, 'com.adobe.ag.library.collection', 'Round', 0.0), (45, 44, 'com.adobe.ag.library.group', 'About', 0.0);
insert into AgLibraryCollectionImage values (41, 31), (42, 30), (41, 999);
insert into AgLibraryKeyword values (50, null, null), (51, 50, 'Family'), (52, 51, 'Kids'), (53, 50, 'a/b');
insert into AgLibraryKeywordImage values (52, 30), (52, 32);
)";
