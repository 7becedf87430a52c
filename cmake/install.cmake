# Installing: the programs find their modules and resources beside themselves, so all of it goes into one folder.
#
#     cmake --install build/release            below the prefix
#     cpack --config build/release/CPackConfig.cmake -B build/package        a Debian package
include(GNUInstallDirs)
set(home lib/mirelldesk)
set(programs MirellDesk MirellGlance MirellReel)
set(companions MirellTray MirellIndexer)   # the others start them
set(built ${CMAKE_RUNTIME_OUTPUT_DIRECTORY})

install(TARGETS ${programs} ${companions} orv-codec orv-crash-report orv-show orv-sync Mirell.scr DESTINATION ${home})
if(ORV_MEDIA)
  install(TARGETS orv-mixer DESTINATION ${home})
endif()
if(ORV_SOUND)
  install(TARGETS orv-player DESTINATION ${home})
endif()
if(ORV_BURN)
  install(TARGETS orv-burn DESTINATION ${home})
endif()
if(ORV_DEVICES)
  install(TARGETS orv-device DESTINATION ${home})
endif()
install(DIRECTORY ${built}/1033 ${built}/AlbumGenerator "${built}/MirellReeler Themes" ${built}/PlugIns ${built}/borders ${built}/color ${built}/manual
  DESTINATION ${home} USE_SOURCE_PERMISSIONS)
install(DIRECTORY ${built}/Models ${built}/Map DESTINATION ${home} OPTIONAL PATTERN ".*" EXCLUDE)
install(FILES ${built}/AboutBox.txt ${built}/NOTICES.txt DESTINATION ${home})
install(TARGETS orv-splash DESTINATION ${home})

file(MAKE_DIRECTORY ${CMAKE_BINARY_DIR}/links)
foreach(program ${programs})
  file(CREATE_LINK ../${home}/${program} ${CMAKE_BINARY_DIR}/links/${program} SYMBOLIC)
  install(FILES ${CMAKE_BINARY_DIR}/links/${program} DESTINATION bin)
  install(FILES Resources/desktop/${program}.desktop DESTINATION ${CMAKE_INSTALL_DATADIR}/applications)
endforeach()
install(FILES Resources/desktop/MirellDesk-import.desktop Resources/desktop/MirellDesk-page.desktop DESTINATION ${CMAKE_INSTALL_DATADIR}/applications)
# MATE and Xfce run savers from this folder alone.
file(CREATE_LINK ../../${home}/Mirell.scr ${CMAKE_BINARY_DIR}/links/saver SYMBOLIC)
install(FILES ${CMAKE_BINARY_DIR}/links/saver DESTINATION libexec/xscreensaver RENAME mirelldesk)
install(FILES Resources/desktop/mirelldesk-saver.desktop DESTINATION ${CMAKE_INSTALL_DATADIR}/applications/screensavers)
install(FILES Resources/desktop/mirelldesk.svg DESTINATION ${CMAKE_INSTALL_DATADIR}/icons/hicolor/scalable/apps)
install(FILES Resources/desktop/mirelldesk.xml DESTINATION ${CMAKE_INSTALL_DATADIR}/mime/packages)
install(FILES Resources/desktop/systems.orv.MirellDesk.metainfo.xml DESTINATION ${CMAKE_INSTALL_DATADIR}/metainfo)

set(CPACK_GENERATOR DEB)
set(CPACK_PACKAGE_NAME mirelldesk)
set(CPACK_PACKAGE_VERSION 25.0.0)
set(CPACK_PACKAGE_CONTACT "Orv Systems")
set(CPACK_PACKAGE_DESCRIPTION_SUMMARY "Browse, organise and edit photographs")
set(CPACK_PACKAGE_DESCRIPTION "Photo management for people who own a hundred thousand pictures.")
set(CPACK_DEBIAN_FILE_NAME DEB-DEFAULT)
set(CPACK_DEBIAN_PACKAGE_SECTION graphics)
set(CPACK_DEBIAN_PACKAGE_SHLIBDEPS ON)
# What no program is linked with.
set(CPACK_DEBIAN_PACKAGE_DEPENDS "fonts-inter, liblensfun-data-v1, libsecret-1-0, qt6-qpa-plugins, xdg-utils")
set(CPACK_DEBIAN_PACKAGE_RECOMMENDS "libmpv2, libqt6webenginequick6, libqt6webenginewidgets6, qt6-wayland")
set(CPACK_DEBIAN_PACKAGE_SUGGESTS "libebook-1.2-21")
include(CPack)
