# The fonts come with the program, in the folder beside the one it runs from, so that every device measures text
# alike. In a build they are links.
set(found)
foreach(cut Regular Medium SemiBold Bold Italic MediumItalic SemiBoldItalic BoldItalic)
  file(GLOB more /usr/share/fonts/opentype/inter/Inter-${cut}.otf /usr/share/fonts/opentype/inter/InterDisplay-${cut}.otf)
  list(APPEND found ${more})
endforeach()
file(GLOB more /usr/share/fonts/truetype/noto/NotoSans*-Regular.ttf /usr/share/fonts/truetype/noto/NotoSans*-Bold.ttf
  /usr/share/fonts/truetype/noto/NotoSerifTibetan-*.ttf /usr/share/fonts/truetype/noto/NotoSerifTangut-*.ttf
  /usr/share/fonts/truetype/wqy/wqy-microhei.ttc /usr/share/fonts/truetype/noto/NotoColorEmoji.ttf ${CMAKE_SOURCE_DIR}/assets/fonts/*.ttf)
list(APPEND found ${more})
file(MAKE_DIRECTORY ${CMAKE_BINARY_DIR}/fonts)
foreach(file ${found})
  get_filename_component(name ${file} NAME)
  file(CREATE_LINK ${file} ${CMAKE_BINARY_DIR}/fonts/${name} SYMBOLIC)
endforeach()
