/** The content of a new document by its ending. The libraries are large and load on first use. */
export const emptyDocuments = {
  async docx(): Promise<Uint8Array> {
    const { Document, Packer, Paragraph } = await import('docx');
    return Packer.toBuffer(new Document({ sections: [{ children: [new Paragraph('')] }] }));
  },

  async xlsx(): Promise<Uint8Array> {
    const { default: writeExcelFile } = await import('write-excel-file/node');
    return writeExcelFile([]).toBuffer();
  },

  async pptx(): Promise<Uint8Array> {
    const { default: Presentation } = await import('pptxgenjs');
    const presentation = new Presentation();
    Object.assign(presentation, { title: '', subject: '', author: '', company: '' });
    presentation.addSlide();
    return (await presentation.write({ outputType: 'nodebuffer' })) as Uint8Array;
  },
};

export type DocumentEnding = keyof typeof emptyDocuments;
