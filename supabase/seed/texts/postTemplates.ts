/** What mika fills new posts with. */
export const TEMPLATES = [
  {
    name: '窗邊自然光',
    categories: ['figma'],
    scale: '1/12',
    caption: '\n\n光：早上八點的窗光＋描圖紙\n鏡頭：50mm f/2.8\n\n#自然光 #窗邊小日子',
    shelf: '窗邊',
  },
  {
    name: '黏土人日常',
    categories: ['nendoroid'],
    scale: null,
    caption: '\n\n#貓奴日常',
    shelf: '放學後',
  },
]
